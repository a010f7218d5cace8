import { getNowDate, getNowFormatDate } from '@/core/dates'
import { onNewDay } from '@/core/renewal'
import { openedFor } from '@/core/screens'
import { enteredIn } from './entries'
import { textOf } from './fields'
import { changeUnasked } from './unsaved'

/**
 * For times that a form begins with, such as that of a measurement: if the form is left open overnight, they are set to
 * the time at which the user comes back. A time that counts as entered by the user stays. So do all times where
 * `record` returns false, for example for a stored record, and those of a record that has been sent without getting through.
 */
export function timesGoOn<R extends object>(record: () => R | false, times: readonly (keyof R & string)[]) {
  const { host } = openedFor()
  let today = getNowDate()
  onNewDay(() => {
    const lastToday = today
    today = getNowDate()
    const form = record()
    if (!form || host.unconfirmed.size) return
    const entered = enteredIn(form)
    for (const key of times) {
      const time = textOf(form[key])
      if (!time.startsWith(lastToday) || entered.includes(key)) continue
      changeUnasked(() => Object.assign(form, { [key]: getNowFormatDate().slice(0, time.length) }))
    }
  })
}

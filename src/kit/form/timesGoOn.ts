import { getNowDate, getNowFormatDate } from '@/core/dates'
import { onNewDay } from '@/core/screens'
import { enteredIn } from './entries'
import { textOf } from './fields'
import { changeUnasked } from './unsaved'

/**
 * For times that a form begins with, such as that of a measurement: if the form is left open overnight, they are set to
 * the time at which the user comes back. A time that counts as entered by the user stays. So do all times where
 * `record` returns false, for example for a stored record.
 *
 * Returns a function for `entered` of a save: it leaves out of what is sent the times that are not the user's.
 */
export function timesGoOn<R extends object>(record: () => R | false, times: readonly (keyof R & string)[]) {
  let today = getNowDate()
  onNewDay(() => {
    const lastToday = today
    today = getNowDate()
    const form = record()
    if (!form) return
    const entered = enteredIn(form)
    for (const key of times) {
      const time = textOf(form[key])
      if (!time.startsWith(lastToday) || entered.includes(key)) continue
      changeUnasked(() => Object.assign(form, { [key]: getNowFormatDate().slice(0, time.length) }))
    }
  })
  return (sent: object) => {
    const form = record()
    const own = form ? times.filter(key => !enteredIn(form).includes(key)) : []
    return Object.fromEntries(Object.entries(sent).filter(([key]) => !own.some(time => time === key)))
  }
}

import { watch } from 'vue'
import { getNowDate, getNowFormatDate } from '@/core/dates'
import { onNewDay } from '@/core/screens'
import { entriesOf, enterInto } from './entries'
import { textOf } from './fields'
import { changeUnasked } from './unsaved'

/**
 * For times that a form begins with, such as that of a measurement: if the form is left open overnight, they are set to
 * the time at which the user comes back. A time that counts as entered by the user stays. So do all times where
 * `record` returns false, for example for a stored record.
 */
export function timesGoOn<R extends object>(record: () => R | false, times: readonly (keyof R & string)[]) {
  let today = getNowDate()
  onNewDay(() => {
    const lastToday = today
    today = getNowDate()
    const form = record()
    if (!form) return
    const entered = entriesOf(form).flatMap(({ of, values }) => (of ? [] : Object.keys(values)))
    for (const key of times) {
      const time = textOf(form[key])
      if (!time.startsWith(lastToday) || entered.includes(key)) continue
      changeUnasked(() => Object.assign(form, { [key]: getNowFormatDate().slice(0, time.length) }))
    }
  })
}

/** The time at which work was begun stays from the first entry or photo on, however long its form is then left. */
export function keepsFirstTime<K extends string>(
  draft: { form: Record<K, string>; photos: { photos: { stored?: boolean }[] } },
  time: K,
) {
  const isBegun = () => entriesOf(draft.form).length > 0 || draft.photos.photos.some(photo => !photo.stored)
  watch(isBegun, begun => begun && enterInto<Record<string, string>>(draft.form, { [time]: draft.form[time] }))
}

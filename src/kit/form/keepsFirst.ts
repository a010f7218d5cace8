import { watch } from 'vue'
import { entriesOf, enterInto } from './entries'

/**
 * What a record is begun with, its time or its tower, counts as entered from the first entry or photo on: it comes back
 * with them, however long the form is left.
 */
export function keepsFirst<F extends object>(
  draft: { form: F; photos: { photos: { stored?: boolean }[] } },
  member: keyof F & string,
) {
  const isBegun = () => entriesOf(draft.form).length > 0 || draft.photos.photos.some(photo => !photo.stored)
  function keep() {
    const value = draft.form[member]
    if (value) enterInto(draft.form, { [member]: value } as unknown as Partial<F>)
  }
  watch(isBegun, begun => begun && keep())
}

import { watch } from 'vue'
import { disown, entriesOf, enterInto, noteOf } from './entries'

/**
 * What a record is begun with, its time or its tower, counts as entered from the first entry, photo or voice note on: it
 * comes back with them, however long the form is left.
 */
export function keepsFirst<F extends object>(
  draft: { form: F; photos: { photos: { stored?: boolean }[] }; voices: { notes: { stored?: boolean }[] } },
  member: keyof F & string,
) {
  const hasOthers = () => entriesOf(draft.form).some(({ values }) => Object.keys(values).some(key => key !== member))
  const isBegun = () => hasOthers() || [...draft.photos.photos, ...draft.voices.notes].some(file => !file.stored)
  let isKept = false
  watch(isBegun, begun => {
    const { form } = draft
    if (begun && form[member] && !noteOf(form, member)) {
      enterInto(form, { [member]: form[member] } as unknown as Partial<F>)
      isKept = true
    } else if (!begun && isKept) {
      // the only file has been deleted: nothing is begun any more
      disown(form, member)
      isKept = false
    }
  })
}

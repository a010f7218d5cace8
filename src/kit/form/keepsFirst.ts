import { watch } from 'vue'
import { disown, entriesOf, enterInto, noteOf } from './entries'

/**
 * What a record is begun with, its time or its tower, counts as entered from the first entry, photo or voice note on: it
 * comes back with them, however long the form is left. `more` are members that belong to it.
 */
export function keepsFirst<F extends object>(
  draft: { form: F; photos: { photos: { stored?: boolean }[] }; voices: { notes: { stored?: boolean }[] } },
  member: keyof F & string,
  more: readonly (keyof F & string)[] = [],
) {
  const members = [member, ...more]
  const hasOthers = () =>
    entriesOf(draft.form).some(({ values }) => Object.keys(values).some(key => !members.some(own => own === key)))
  const isBegun = () => hasOthers() || [...draft.photos.photos, ...draft.voices.notes].some(file => !file.stored)
  let isKept = false
  watch(isBegun, begun => {
    const { form } = draft
    if (begun && form[member] && !noteOf(form, member)) {
      enterInto(form, Object.fromEntries(members.map(own => [own, form[own]])) as Partial<F>)
      isKept = true
    } else if (!begun && isKept) {
      // the only file has been deleted: nothing is begun any more
      for (const own of members) disown(form, own)
      isKept = false
    }
  })
}

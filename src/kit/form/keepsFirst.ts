import { watch } from 'vue'
import { disown, enteredIn, enterInto, noteOf } from './entries'
import { sortedJson } from './compare'

/**
 * What a record is begun with, its time or its tower, counts as entered from the first entry, photo or voice note on: it
 * comes back with it, however long the form is left.
 */
export function keepsFirst<F extends object>(
  draft: { form: F; photos: { photos: { stored?: boolean }[] }; voices: { notes: { stored?: boolean }[] } },
  member: keyof F & string,
) {
  const hasOthers = () => enteredIn(draft.form).some(other => other !== member)
  const isBegun = () => hasOthers() || [...draft.photos.photos, ...draft.voices.notes].some(file => !file.stored)
  /** What was entered here, and not by the user. */
  let kept: Partial<F> | undefined
  // the form too: the next record may begin in it with entries that it takes over
  watch([() => draft.form, isBegun] as const, ([form, begun]) => {
    if (begun && form[member] && !noteOf(form, member)) {
      kept = { [member]: form[member] } as Partial<F>
      enterInto(form, kept)
    } else if (!begun && kept) {
      // the only file has been deleted: nothing is begun any more, unless the user has chosen another since
      if (sortedJson(form[member]) === sortedJson(kept[member])) disown(form, member)
      kept = undefined
    }
  })
}

import type { DictItem } from '@/core/dicts'
import { enterInto } from '@/kit/form'

interface Draft {
  id: string
  form: { recordRemarks: string }
}

/**
 * The label of a usual problem, tapped in place of typing, replaces the description. Who has tapped one by mistake taps
 * it again: what it has replaced comes back.
 */
export function usualProblem(draft: Draft, labels: () => readonly DictItem[]) {
  let replaced = { id: '', words: '' }
  return function tap({ label }: DictItem) {
    const words = draft.form.recordRemarks
    const isLabel = labels().some(other => other.label === words)
    // from one label to the next: the user's own words are still those before the first
    if (!isLabel) replaced = { id: draft.id, words }
    const before = replaced.id === draft.id ? replaced.words : ''
    enterInto(draft.form, { recordRemarks: label === words ? before : label })
  }
}

import { isProposed, itemsOf, shownText, textOf } from '@/kit/form'
import type { Section } from '@/kit/form/FormSections.vue'
import { type Values, valuesOf } from './changes'
import type { Application } from './flow'

/**
 * An approver sees a record as it was when the change was applied for. Where the ledger has another value by now, which
 * his decision would overwrite, this says so behind what is `proposed`.
 */
export async function nameChangedSince(
  { qzdJson }: Application,
  sections: readonly Section<any>[],
  proposed: object,
  now: object,
) {
  const before = valuesOf(qzdJson)
  for (const { of, fields } of sections) {
    const [after, then, stored] = [proposed, before, now].map(whole => {
      return ((of ? Reflect.get(whole, of) : whole) ?? {}) as Values
    })
    for (const field of fields) {
      const { key, labelKey = '' } = field
      const isChanged = key in then && textOf(then[key]) !== textOf(stored[key])
      if (!isChanged || !isProposed(field, after)) continue
      const items = await itemsOf<any>(field)
      const [text, present] = [after, stored].map(values => shownText<any>(field, values, items))
      after[labelKey in after ? labelKey : key] = `${text}（台账已变化，现为${present || '空'}）`
    }
  }
}

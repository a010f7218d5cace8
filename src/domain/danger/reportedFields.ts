import { decodedTwice } from '@/core/decodedTwice'
import { type Field, isChosen, textOf, visible } from '@/kit/form/fields'

/**
 * What a report says beside its place, its class and its description. A row here is all that a new field needs: the form
 * draws it, the request carries it, and the reviewers read it. The choices of a row stand in its `items`.
 */
export const reportedFields = [
  { key: 'fxdept', label: '相关单位' },
  { key: 'fxphone', label: '联系电话', type: 'tel' },
] as const satisfies readonly Field<Record<string, string>>[]
/** Their members in the form and in the stored record. */
export type Reported = Partial<Record<(typeof reportedFields)[number]['key'], string>>

/**
 * What the user has entered in these fields, as a request for a danger record carries it. The server decodes typed texts
 * twice, but codes and telephone numbers once.
 */
export function sentIn<R extends object>(fields: readonly Field<R>[], record: R): Record<string, string> {
  const sent = visible(fields, record).map(field => {
    const { key, unit = '' } = field
    const text = textOf(record[key])
    if (isChosen(field) || field.type === 'tel') return { [key]: text }
    return decodedTwice({ [key]: text && text + unit })
  })
  return Object.assign({}, ...sent)
}

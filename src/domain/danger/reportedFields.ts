import { decodedTwice } from '@/core/decodedTwice'
import type { Section } from '@/kit/form/FormSections.vue'
import { type Field, isChosen, textOf, visible } from '@/kit/form'

/**
 * What a report says beside its place, its class and its description, under the headings of the form. A row here is all that
 * a new field needs: the form draws it, the request carries it, and the reviewers read it. The choices of a row stand in its
 * `items`.
 */
export const reportedParts = [
  {
    title: '外部单位（可不填）',
    fields: [
      { key: 'fxdept', label: '相关单位' },
      { key: 'fxphone', label: '联系电话', type: 'tel' },
    ],
  },
] as const satisfies readonly Section<Record<string, string>>[]
type ReportedField = (typeof reportedParts)[number]['fields'][number]
export const reportedFields = reportedParts.flatMap<ReportedField>(({ fields }) => fields)
/** Their members in the form and in the stored record. */
export type Reported = Partial<Record<ReportedField['key'], string>>

/** Where on the tower a defect is: the reviewers can correct it. */
export const whereFields = [
  { key: 'phase', label: '相别', dict: 'olvu_xs_log_climax' },
  { key: 'sizeType', label: '大小类型', dict: 'SIZE_TYPE' },
  { key: 'lineDistinction', label: '线路区分', dict: 'LINE_DISTINCTION' },
] as const satisfies readonly Field<Record<string, string>>[]
/** The same as `reportedFields` for a defect of the O&M edition. */
export const defectFields = [
  ...whereFields,
  { key: 'dangerCheckType', label: '检修类型', dict: 'DANGER_CHECK_TYPE', required: true },
] as const satisfies readonly Field<Record<string, string>>[]
export type DefectDetails = Partial<Record<(typeof defectFields)[number]['key'], string>>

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

import { confirm } from '@/core/feedback'
import { change, type Field, type Member, rowsOf } from './fields'

export interface Rows<Row> {
  fields: readonly Field<Row>[]
  /** What an added row holds. */
  fresh?(): Row
  /** In place of `fresh`: the button adds in a way of its own, from a picker mostly. */
  add?(): unknown
  /** Asked before a row is taken away, where the usual words do not fit. */
  question?: readonly [title: string, text: string]
  /** So many rows cannot be taken away. */
  least?: number
  /** The rows are given: they are filled in, and none is added or taken away. */
  fixed?: boolean
}
/** For each member that is a list, the field that fills it. */
type ListField<R> = {
  [Key in Member<R>]: NonNullable<R[Key]> extends readonly (infer Row)[]
    ? Omit<Field<R>, 'key' | 'rows'> & { key: Key } & Rows<Row>
    : never
}[Member<R>]

/**
 * A field whose member is a list of records: the user adds rows, fills them, and takes them away.
 *
 *     repeated<Card>({ key: 'risks', label: '风险点', fields: [{ key: 'name', label: '名称' }], fresh: () => ({}) })
 */
export function repeated<R>(given: ListField<R>): Field<R> {
  // the type of a row was checked above; the rest of the form need not know it
  const { fields, fresh, add, question, least, fixed, ...field } = given as unknown as Field<R> &
    Rows<Record<string, unknown>>
  return { ...field, rows: { fields, fresh, add, question, least, fixed } }
}

export function addRow<R extends object>(field: Field<R>, record: R) {
  const { add, fresh } = field.rows!
  return add ? add() : change(field, record, { [field.key]: [...rowsOf(field, record), fresh?.() ?? {}] })
}

export async function removeRow<R extends object>(field: Field<R>, record: R, row: object) {
  const [title, text] = field.rows!.question ?? ['提示', `确定删除这条${field.label}吗？`]
  if (!(await confirm(title, text))) return
  change(field, record, { [field.key]: rowsOf(field, record).filter(other => other !== row) })
}

import { confirm } from '@/core/feedback'
import { change, type Field, type Member, type Rows, rowsOf } from './fields'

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

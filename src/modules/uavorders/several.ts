import { type Member, textOf } from '@/kit/form'
import { type PickOptions, pickMany } from '@/kit/pick/pickRows'

interface Picker<Row> extends PickOptions<Row> {
  idOf: (row: Row) => string
  rowOf: (id: string, name: string) => Row
}
/**
 * Lets the user choose several people, models or towers. Their ids and names stand in the form joined by commas; the
 * picker opens with the earlier ones ticked.
 */
export const chooseSeveral =
  <Form, Row>([key, labelKey]: [Member<Form>, Member<Form>], { rowOf, ...picker }: Picker<Row>) =>
  async (form: Form) => {
    const names = textOf(form[labelKey]).split(',')
    const ids = textOf(form[key]).split(',').filter(Boolean)
    const chosen = ids.map((id, at) => rowOf(id, names[at]))
    const rows = await pickMany({ ...picker, chosen, mayBeNone: true })
    const joined = (part: (row: Row) => string) => rows!.map(part).join(',')
    return rows && ({ [key]: joined(picker.idOf), [labelKey]: joined(picker.label) } as Partial<Form>)
  }

import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { type Field, rowsOf, textOf, valueOf } from '@/kit/form/fields'
import type { Detection, FormTable } from './formTable'

/** For `Save.listed`: the first rows of one of the kinds' lists. */
export async function firstRows<R>(url: string, conditions: Params) {
  const params = { ...conditions, pageNo: 1, pageSize: 50 }
  return asList((await http<{ list?: R[] } | undefined>({ method: 'post', url, params })).t?.list)
}

/** A value as it is compared: a server may add a time to a day, and zeros to a number. */
function plain<R>(field: Field<R>, record: R) {
  const value = valueOf(field, record)
  if (field.date) return value.slice(0, 'kind' in field.date && field.date.kind === 'second' ? 19 : 10)
  return value && (Number.isNaN(Number(value)) ? value : Number(value))
}
/** Whether a listed record is the one that was sent: in all that is required, and in whatever else the list has. */
function isSame<R>(fields: readonly Field<R>[], listed: R, sent: R): boolean {
  return fields.every(field => {
    // what cannot be entered may be the server's own word
    if (field.readonly === true || field.computed) return true
    if (!field.required && listed[field.key] === undefined) return true
    if (!field.rows) return plain(field, listed) === plain(field, sent)
    const [theirs, ours] = [rowsOf(field, listed), rowsOf(field, sent)]
    return theirs.length === ours.length && theirs.every((row, at) => isSame(field.rows!.fields, row, ours[at]))
  })
}

/** What a record is about, as it is compared: a time is known by its day. */
const about = (value: unknown) => textOf(value).replace(/^(\d{4}-\d\d-\d\d) .*/, '$1')

/**
 * The ids that the server has given to `sent`, a new record that got no answer, so that `record` corrects it. Nothing
 * when it has not arrived, or the form has gone on to something else, which must not take its place.
 */
export async function idsOfSent<R extends Detection>({ parts, save }: FormTable<R>, sent: R, record: R) {
  const { subject = ['towerId'], ids = ['id'] } = save
  if (subject.some(key => about(sent[key as keyof R]) !== about(record[key as keyof R]))) return
  // a second detection of the same thing on the same day may differ in nothing but its readings and photos
  const fields = parts.flatMap(({ fields, photo }) => (photo ? [...fields, { key: photo, label: '' }] : fields))
  const made = sent.id ? sent : (await save.listed?.(sent))?.find(row => isSame(fields, row, sent))
  return made && (Object.fromEntries(ids.map(key => [key, made[key as keyof R]])) as Partial<R>)
}

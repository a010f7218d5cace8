import { notice } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { carries } from '@/kit/draft/makeOnce'
import { type Field, type Member, textOf } from '@/kit/form/fields'

// For the kinds that are saved as form fields, not as one JSON record.

/** These members of a record as texts; one that it lacks is empty. */
export const membersOf = <R>(record: R, keys: readonly Member<R>[], encode = (text: string) => text) =>
  Object.fromEntries(keys.map(key => [key, encode(textOf(record[key]))]))

/** A text that is cut while it is typed, at the length that the server stores. */
export const freeText = <R>(field: Field<R>, most: number): Field<R> => ({
  ...field,
  clean(text) {
    if (text.length <= most) return text
    void notice(`${field.label}文本输入过长，请酌情减少！`, 400)
    // half of a character could not be encoded
    return text.slice(0, most).replace(/[\ud800-\udbff]$/, '')
  },
})

/** For `findSent`: the id of the row of a list that has these members as they were sent. */
export async function listedLike<R>(url: string, conditions: Params, sent: R, keys: readonly Member<R>[]) {
  const params = { ...conditions, pageNo: 1, pageSize: 50 }
  const { t } = await http<{ list?: { id: string }[] } | undefined>({ method: 'post', url, params })
  return asList(t?.list).find(row => carries(row, membersOf(sent, keys), ...keys))?.id
}

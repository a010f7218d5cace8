import { getNowDate } from '@/core/dates'
import { type Answer, type Params, refusedInWords } from '@/core/http'

/** What went out and got no answer, and the day; the form keeps it, so that it is known after a restart too. */
export interface Sent {
  fields: Params
  day: string
}

/**
 * Has the server make a record that it numbers itself, and only once: where the answer to an earlier attempt got lost,
 * `find` first looks for the record by what was sent, and answers as the server would have.
 */
export async function makeOnce<T>(
  form: { sent?: Sent },
  fields: Params,
  make: () => Promise<Answer<T>>,
  find: (sent: Sent) => Promise<Answer<T> | undefined>,
): Promise<Answer<T>> {
  const earlier = form.sent
  let answer = earlier && (await find(earlier))
  if (!answer) {
    form.sent = { fields, day: getNowDate() }
    answer = await make()
  }
  // the refusal may be that of a double: the earlier attempt is still to be looked for
  form.sent = refusedInWords(answer) ? earlier : undefined
  return answer
}
/** True when a stored record carries what was sent under these names. */
export const carries = (record: object, fields: Params, ...names: string[]) =>
  names.every(name => String(Reflect.get(record, name) ?? '') === String(fields[name] ?? ''))

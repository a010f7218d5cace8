import { getNowDate } from '@/core/dates'
import type { Answer, Params } from '@/core/http'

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
  let answer = form.sent && (await find(form.sent))
  if (!answer) {
    form.sent = { fields, day: getNowDate() }
    answer = await make()
  }
  form.sent = undefined
  return answer
}
/** True when a stored record carries what was sent under these names. */
export const carries = (record: Record<string, any>, fields: Params, ...names: string[]) =>
  names.every(name => String(record[name] ?? '') === String(fields[name] ?? ''))

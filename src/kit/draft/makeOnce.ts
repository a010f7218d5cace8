import { getNowDate } from '@/core/dates'
import { confirm, showToastTop } from '@/core/feedback'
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

export interface Drafted<F> {
  id: string
  form: F
  recordFiled(id?: string): void
  sendFiles(): Promise<unknown>
  renew(form?: Partial<F>): void
}
interface Filing<T, F> {
  draft: Drafted<F>
  /** What the user calls the record. */
  name: string
  make: () => Promise<Answer<T>>
  find: (sent: Sent) => Promise<Answer<T> | undefined>
  /** What `find` has to know beside the draft's id. */
  known?: Params
  /** Members of the form that belong to the record's files. */
  ofFiles?: readonly string[]
  /** What the record names of its files, where they do not come to it by themselves. */
  files?: object
}
/**
 * The same for the record of a draft. Its form may have been written over since the answer got lost, and what stands in
 * it now must not pass for sent: nothing is answered when that is another record. The form then goes on with its words,
 * while all files so far are those of the first.
 */
export async function fileOnce<T extends { id?: string } | string | undefined, F extends { sent?: Sent }>({
  draft,
  name,
  make,
  find,
  known,
  ofFiles = [],
  files,
}: Filing<T, F>) {
  const words = { ...draft.form }
  for (const member of ['sent', ...ofFiles]) Reflect.deleteProperty(words, member)
  const written = JSON.stringify({ ...words, files })
  let changed = false
  const answer = await makeOnce(draft.form, { ...known, written }, make, async sent => {
    const there = await find(sent)
    changed = !!there && !!sent.fields.written && sent.fields.written !== written
    return there
  })
  const text = `上次提交的${name}已保存成功，但不含此后的修改。现在填写的是另一条${name}吗？`
  if (!changed || !(await confirm('提示', text, { ok: '是另一条', cancel: '是同一条' }))) return answer
  draft.recordFiled(typeof answer.t === 'string' ? undefined : answer.t?.id)
  void draft.sendFiles()
  draft.renew()
  Object.assign(draft.form, words)
  showToastTop(`请重新拍照，再提交这一条${name}`)
}

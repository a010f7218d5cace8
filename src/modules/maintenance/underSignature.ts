import { confirm } from '@/core/feedback'

/**
 * Right before a save of what people have signed: their signatures stay when it is changed, so they have to hear of it.
 * `read` takes over what colleagues have stored, and `question` names who has signed a text that is changed. False when the
 * record must not be sent.
 */
export async function mayChangeSigned(
  read: () => Promise<boolean>,
  question: () => string | undefined,
  agreed?: string,
): Promise<boolean> {
  if (!(await read())) return false
  const text = question()
  if (!text || text === agreed) return true
  // while the user is asked, colleagues go on filling and signing: the record is read once more
  return (await confirm('提示', text, { ok: '保存' })) && mayChangeSigned(read, question, text)
}

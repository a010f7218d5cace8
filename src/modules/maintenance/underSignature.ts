import { confirm } from '@/core/feedback'
import { textOf } from '@/kit/form/fields'
import { bare } from '@/kit/form/said'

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

/** What stands in a card, to be compared. A server may send the number of a pole as a number. */
export const signedTexts = (texts: readonly unknown[]) => texts.map(text => bare(textOf(text))).filter(Boolean)
/**
 * The question for `mayChangeSigned` where a card no longer has all texts that it had when it was `signed`. More may be added
 * without a word. `names` are those of its signatures.
 */
export const changedCard = (names: readonly string[], signed: readonly string[], now: readonly string[]) =>
  names.length && !signed.every(text => now.includes(text))
    ? `该卡已有${names.join('、')}，修改后请通知签名人重新核对，是否保存？`
    : undefined

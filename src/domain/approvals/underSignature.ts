import { confirm } from '@/core/feedback'
import { bare, chosenValues, type Field, rowsOf, valueOf } from '@/kit/form'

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

/**
 * What a signer reads in these fields, to be compared. Each text has its label in front, as bare answers look alike; that
 * of a row also what the row is about, its first field. A row without that is not sent.
 */
export const textsIn = <R>(fields: readonly Field<R>[], record: R, about = ''): string[] =>
  fields.flatMap(field => {
    const { label, rows } = field
    if (rows)
      return rowsOf(field, record).flatMap(row => {
        const name = bare(valueOf(rows.fields[0], row))
        return name ? textsIn(rows.fields, row, name) : []
      })
    // a server may send the number of a pole as a number
    const texts = chosenValues(field, record).map(bare).filter(Boolean)
    return texts.map(text => `${about}${label}：${text}`)
  })
/**
 * The question for `mayChangeSigned` where a record no longer has all texts that it had when it was `signed`. More may be
 * added without a word. `signers` says who has signed, and is empty where nobody has.
 */
export const changedSigned = (signers: string, signed: readonly string[], now: readonly string[]) =>
  signers && !signed.every(text => now.includes(text))
    ? `${signers}，修改后请通知签名人重新核对，是否保存？`
    : undefined

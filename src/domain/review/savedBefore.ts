import { confirm } from '@/core/feedback'

interface Note {
  /** What it is called, such as "跟踪记录". */
  name: string
  isBegun: () => boolean
  save: () => Promise<unknown>
}
/**
 * For a decision, which mostly takes the record off the user's lists: asks whether a note on it that he has begun is
 * saved first. False where he wants that, and it is not saved.
 */
export async function savedBefore(title: string, { name, isBegun, save }: Note) {
  if (!isBegun()) return true
  const ways = { ok: '先保存', cancel: '不保存，继续' }
  if (!(await confirm(title, `填写的${name}还没有保存，是否先保存？`, ways))) return true
  await save()
  return !isBegun()
}

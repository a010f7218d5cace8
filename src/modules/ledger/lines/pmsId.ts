import { alert } from '@/core/feedback'
import { askCovered } from '../askCovered'

interface Identified {
  pmsId?: string
  lineId?: string
}
/**
 * Returns a function that checks whether another record of the line has this id of the asset management system. If so,
 * the user is told, and it returns true. `opened` is the id that the record itself had when it was opened.
 */
export function pmsIdCheck(url: string) {
  /** Ids that were free when checked. If such an id is taken after a save without an answer, this record has it. */
  const free = new Set<string>()
  return async ({ pmsId, lineId }: Identified, opened?: string) => {
    if (!pmsId || pmsId === opened || free.has(pmsId)) return false
    const what = { method: 'post', url, params: { pmsId, lineId }, timeout: 15_000 } as const
    const answer = await askCovered('提交中...', what).catch(() => undefined)
    const isTaken = Number(answer?.count) > 0
    if (isTaken) void alert('提示', '系统中已存在该PMSID，不允许保存！')
    // a check without an answer does not stop the record, but does not show that the id is free either
    else if (answer) free.add(pmsId)
    return isTaken
  }
}

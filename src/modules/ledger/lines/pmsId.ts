import { alert } from '@/core/feedback'
import { askCovered } from '../askCovered'

interface Identified {
  pmsId?: string
  lineId?: string
}
/**
 * Makes the check that no other record of the line has this id of the asset management system. It tells the user and
 * answers true when one has it; `opened` is the id that the record was opened with, a new one has none.
 */
export function pmsIdCheck(url: string) {
  /** Those that nobody had: when a save with one of them got no answer, the record itself may have it by now. */
  const free = new Set<string>()
  return async ({ pmsId, lineId }: Identified, opened?: string) => {
    if (!pmsId || pmsId === opened || free.has(pmsId)) return false
    const what = { method: 'post', url, params: { pmsId, lineId }, timeout: 15_000 } as const
    const answer = await askCovered('提交中...', what).catch(() => undefined)
    const isTaken = Number(answer?.count) > 0
    if (isTaken) void alert('提示', '系统中已存在该PMSID，不允许保存！')
    // without an answer the record may go on: the server checks again
    else if (answer) free.add(pmsId)
    return isTaken
  }
}

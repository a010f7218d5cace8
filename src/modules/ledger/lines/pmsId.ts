import { alert } from '@/core/feedback'
import { held } from '../held'

/**
 * Tells the user and answers true when another record of the line has this id of the asset management system already.
 * `opened` is the id that the record was opened with; a new record has none.
 */
export async function pmsIdTaken(url: string, { pmsId, lineId }: { pmsId?: string; lineId?: string }, opened?: string) {
  if (!pmsId) return false
  const what = { method: 'post', url, params: { pmsId, lineId }, timeout: 15_000 } as const
  // without an answer the record may go on: the server checks again
  const answer = await held('提交中...', what).catch(() => undefined)
  if (!(Number(answer?.count) > 0) || pmsId === opened) return false
  void alert('提示', '系统中已存在该PMSID，不允许保存！')
  return true
}

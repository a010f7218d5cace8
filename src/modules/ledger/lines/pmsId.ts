import { alert } from '@/core/feedback'
import { httpBare } from '@/core/http'

/**
 * Tells the user and answers true when another record of the line has this id of the asset management system already.
 * `opened` is the id that the record was opened with; a new record has none.
 */
export async function pmsIdTaken(url: string, { pmsId, lineId }: { pmsId?: string; lineId?: string }, opened?: string) {
  if (!pmsId) return false
  const what = { method: 'post', url, params: { pmsId, lineId } } as const
  // without an answer the record may go on: the server checks again
  const answer = await httpBare<{ count?: number | string } | null>(what).catch(() => null)
  if (!(Number(answer?.count) > 0) || pmsId === opened) return false
  void alert('提示', '系统中已存在该PMSID，不允许保存！')
  return true
}

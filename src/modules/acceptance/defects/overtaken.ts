import { alert, choose } from '@/core/feedback'
import { entryOf, letGo } from '@/core/outbox'
import { back, switchTo } from '@/core/screens'
import type { YsDefect } from '@/domain/acceptance/defect'
import type { PhotoListOf } from '@/kit/photos'

/** The user can still pass on what he has written, though it has not counted. */
export const passOn = async (text = '') => void (text.trim() && (await alert('您填写的意见', text)))

interface Recheck {
  form: { comment: string }
  photos: PhotoListOf
  discard(): Promise<unknown>
}
/**
 * Asks what becomes of the photos of a re-check that has not counted, as a colleague was quicker: they may be the only proof
 * that the defect is still there, and can go into a new report.
 */
export async function endOvertaken(by: string | undefined, draft: Recheck, defect: YsDefect) {
  const who = by ? `已由${by}处理` : '已进入下一步'
  const choices = [{ text: '用这些照片上报新缺陷' }, { text: '删除照片，结束复检' }]
  const chosen = await choose(`该记录${who}，您的提交未被采用。您拍的照片只在本机上：`, choices, '返回')
  if (chosen === undefined) return
  await passOn(draft.form.comment)
  if (chosen === 1) {
    await draft.discard()
    return back()
  }
  // one that may have reached the server stays with the re-check
  const photos = draft.photos.fresh().flatMap(({ file }) => (letGo(entryOf(file)) ? file : []))
  draft.photos.clear()
  await draft.discard()
  const { recordTower: towerId, recordLine: lineId, lineName, towerNo } = defect
  const { majorType, graveRemarks, dateSilp } = defect
  const group = { majorType, graveRemarks, dateSilp }
  switchTo('lineYsDangerRe', { myRTowerItem: { towerId, lineId, lineName, towerNo }, group, photos })
}

import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { busy, confirm, once, showToastTop } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { defectForm } from '@/domain/acceptance/defectForm'
import { saveYsDefect } from '@/domain/local/acceptance'
import type { LocalTower } from '@/domain/local/towers'
import { offlineEditor } from './editor'
import { columnsOf, fileRows, keptTower } from './keptDefect'

/** Records one defect after another without signal: "1" only saves it, "2" submits it for the next upload. */
export function ysdangerReport_offlineCtrl({ item }: { item?: LocalTower }) {
  const fresh = () => defectForm({}, item && keptTower(item))
  const editor = offlineEditor(`ysdangerReport_offline_${item?.id ?? ''}`, fresh, { towerIsGiven: !!item })
  const { draft } = editor

  function addDanger(dangerRange: '1' | '2') {
    const record = {
      id: draft.id,
      current: context.user.id,
      recordUserId: context.user.id,
      startTimeStr: getNowFormatDate(),
      dangerRange,
      ...columnsOf(draft.form),
    }
    return saveYsDefect(record, fileRows(draft.id, draft))
  }
  const next = once(async (type: '1' | '2') => {
    const submits = type === '2'
    if (!(await editor.isComplete({ submits }))) return
    await busy('缺陷提交中...', () => addDanger(type))
    const { tower, defectType, defectTypeStr } = draft.form
    draft.beginNext(defectForm({ defectType, defectTypeStr }, tower))
    // one that is only saved is not uploaded: its reporter must not think that he is done with it
    showToastTop(submits ? '上报成功！' : '上报成功！该缺陷尚未提交，不会上传')
    if (!(await confirm('缺陷上报', '是否继续上报？', { ok: '确认' }))) returnTo('myDangerRecord_offline')
  })
  return { editor, next }
}

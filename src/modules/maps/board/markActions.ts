/*
 * Decides which buttons the panel shows for a tapped mark and what each one does. One table pairs
 * every action with the kinds of mark that offer it; the returned function filters that table and
 * binds the mark to what is left. The track action is handed in by the caller, as it draws on the
 * board's own map.
 */
import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { getRoleList } from '@/core/roles'
import { goto } from '@/core/screens'
import { isOM } from '@/domain/danger/edition'
import { gotoDefectsReport } from '@/domain/maps/towers'
import { gotoZYQD, travelSheet } from '@/domain/towers/navigation'
import { browseTowerRecords } from '@/domain/towers/towerRecords'
import { phone } from '@/plugins/phone'
import type { BoardMark } from './marks'

/**
 * The edition is checked first, so the record type matters only where `isOM()` holds. There "1" is
 * a hazard, and anything else, even a missing type, opens the defect screen.
 */
function dangerDetail({ id, dangerRecordType }: BoardMark) {
  if (!isOM()) goto('defectsUpgradesShenHeDetail', { item: id })
  else if (dangerRecordType === '1') goto('dangerRecordDetails', { id })
  else goto('defectsShenHeDetailYJ', { item: id, messageFlag: '1' })
}

async function dispatchMission({ person }: BoardMark) {
  // When no roles come back, neither branch runs: no screen opens and no refusal is shown.
  const roles = await loading(() => getRoleList(context.user.id))
  if (roles?.some(role => role.enname === 'pqrwyj')) goto('dispatchMission', { item: person! })
  else if (roles) await alert('提示', '您没有派遣任务的权限！')
}

interface MarkAction {
  text: string
  /** The marks that offer it: "0" a tower, "1" a hazard or defect, "3" the user, "4" other staff, "6" a hospital. */
  of: BoardMark['typeFlag'][]
  offered?: (mark: BoardMark) => unknown
  run: (mark: BoardMark) => unknown
}

/** What the panel of a mark offers. */
export function markActions(showXunjianline: (id: string) => unknown) {
  const actions: MarkAction[] = [
    { text: '开始巡视', of: ['0'], run: ({ id, name }) => gotoZYQD({ id, towerName: name }) },
    {
      text: '导航',
      of: ['0', '4', '6'],
      run: ({ wdgps, jdgps, name }) => travelSheet({ wdgps, jdgps }, name),
    },
    { text: '巡视记录', of: ['0'], run: ({ id }) => browseTowerRecords({ opobjid: id }) },
    { text: '上报问题', of: ['0'], run: ({ id, name }) => gotoDefectsReport(id, name) },
    { text: '查看详情', of: ['1'], run: dangerDetail },
    { text: '电话', of: ['4', '6'], offered: mark => mark.mobileNum, run: mark => phone.dial(mark.mobileNum!) },
    { text: '轨迹', of: ['3', '4'], run: ({ id }) => showXunjianline(id) },
    { text: '派遣任务', of: ['3', '4'], run: dispatchMission },
  ]
  // The table's order is the buttons' order. Staff of type "4" with a number get 导航, 电话, 轨迹 and
  // 派遣任务; without one 电话 drops out, so `mobileNum!` is filled whenever it runs.
  return (mark: BoardMark) =>
    actions
      .filter(({ of, offered }) => of.includes(mark.typeFlag) && (!offered || offered(mark)))
      .map(({ text, run }) => ({ text, go: () => run(mark) }))
}

import { busy, choose, confirm, notice } from '@/core/feedback'
import type { Params } from '@/core/http'
import { goto, returnTo } from '@/core/screens'
import { isLocked, type Tower } from '@/domain/towers/records'
import { listScreen, type ListScreen } from '@/kit/list'
import { outcomeOf } from '../askCovered'
import { editPage, searched, towerEdit } from './towerEdit'

/** The towers of a line, to be locked, unlocked and corrected without an application. */
export function towerModifyCtrl({ item: lineId }: { item: string }) {
  /** Locks (1) or unlocks (0) towers. Only the text of the answer tells how that went. */
  async function lock(type: 0 | 1, operation: string, params: Params) {
    const answer = await busy(type ? '锁定中...' : '解锁中...', () => towerEdit(operation, params))
    await notice(outcomeOf(answer))
    screen.text = ''
    await screen.restart()
  }
  const lockMarked = (objType: 0 | 1, towers: Tower[]) =>
    lock(objType, 'batchChangeLockStatus', { towerIds: towers.map(({ id }) => `${id},`).join(''), objType })
  async function lockAll() {
    const index = await choose('整条线路', [{ text: '锁定全部杆塔' }, { text: '解锁全部杆塔' }])
    if (index === undefined) return
    const lockStatus = index === 0 ? 1 : 0
    if (!(await confirm('提示', `确定${lockStatus ? '锁定' : '解锁'}该线路的全部杆塔吗？`))) return
    await lock(lockStatus, 'updateLockStatusByLineId', { lineId, lockStatus })
  }

  const screen: ListScreen<Tower> = listScreen({
    title: '选择杆塔',
    corner: () => ({ label: '整条线路', run: lockAll }),
    search: { placeholder: '请输入杆塔名称' },
    pages: ({ pageNo, text }) => editPage('findTowersPage', { lineId, towerName: searched(text) }, pageNo, 12),
    row: tower => ({ title: tower.towerName, right: isLocked(tower) ? '已锁定' : '', tone: 'warn' }),
    open: tower => (isLocked(tower) ? notice('请先解锁!') : goto('towerDetailsModify', { item: tower.id, lineId })),
    ticks: {
      key: tower => tower.id,
      actions: towers => [
        { label: '解锁', run: () => lockMarked(0, towers) },
        { label: '锁定', run: () => lockMarked(1, towers) },
      ],
      none: () => notice('请先选择杆塔!'),
    },
    back: () => returnTo('lineIndexToTowerModify'),
  })
  return screen
}

import { computed, reactive, ref } from 'vue'
import { busy, choose, confirm, notice } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import type { Tower } from '@/domain/towers/records'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { whenTyped } from '@/kit/list/whenTyped'
import { outcomeOf } from '../held'
import { editPage, searched, towerEdit } from './towerEdit'

/** A locked tower has to be unlocked before it can be changed. */
export const isLocked = ({ lockStatus }: Pick<Tower, 'lockStatus'>) => String(lockStatus) === '1'

/** The towers of a line, to be locked, unlocked and corrected without an application. */
export function towerModifyCtrl(lineId: string) {
  const text = ref('')
  let shownText = ''
  const marked = reactive(new Set<string>())
  const list = pagedList<Tower>(pageNo => {
    if (pageNo === 1) marked.clear()
    shownText = text.value
    return editPage('findTowersPage', { lineId, towerName: searched(text.value) }, pageNo, 12)
  })
  whenTyped(
    () => text.value,
    () => text.value !== shownText && list.refresh(),
  )
  const mayChange = renewOnReturn(list)
  const all = computed(() => list.rows.length > 0 && list.rows.every(row => marked.has(row.id)))
  function initData() {
    text.value = ''
    return list.refresh()
  }
  const lockText = (type: 0 | 1) => (type === 1 ? '锁定中...' : '解锁中...')

  return {
    text,
    list,
    marked,
    all,
    tabButton: (id: string) => marked.delete(id) || marked.add(id),
    selectAll() {
      if (all.value) marked.clear()
      else for (const { id } of list.rows) marked.add(id)
    },
    /** Locks (1) or unlocks (0) the marked towers. */
    async lock(type: 0 | 1) {
      if (!marked.size) return notice('请先选择杆塔!')
      const ids = list.rows.filter(row => marked.has(row.id)).map(row => `${row.id},`)
      const params = { towerIds: ids.join(''), objType: type }
      const answer = await busy(lockText(type), 60_000, () => towerEdit('batchChangeLockStatus', params))
      await notice(outcomeOf(answer))
      await initData()
    },
    /** The same for every tower of the line. */
    async lockAll() {
      const index = await choose('整条线路', [{ text: '锁定全部杆塔' }, { text: '解锁全部杆塔' }])
      if (index === undefined) return
      const type = index === 0 ? 1 : 0
      if (!(await confirm('提示', `确定${type ? '锁定' : '解锁'}该线路的全部杆塔吗？`))) return
      const params = { lineId, lockStatus: type }
      const answer = await busy(lockText(type), 60_000, () => towerEdit('updateLockStatusByLineId', params))
      await notice(outcomeOf(answer))
      await initData()
    },
    async goToDetails(tower: Tower) {
      if (isLocked(tower)) return notice('请先解锁!')
      mayChange()
      goto('towerDetailsModify', { item: tower.id, lineId })
    },
    goBackPage: () => returnTo('lineIndexToTowerModify'),
  }
}

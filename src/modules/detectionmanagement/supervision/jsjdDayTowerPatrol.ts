import { ref } from 'vue'
import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { getPosition } from '@/core/position'
import { ask, goto, whetherShown } from '@/core/screens'
import { gotoDefectReport } from '@/domain/towers/nearby'
import { listScreen, type ListScreen, type RowLook } from '@/kit/list'
import { hasDraft } from '@/kit/saving'
import type { Recorded } from './jsjdDayPatrolJianCe'
import {
  checkDistance,
  type DayPlan,
  detectionDraft,
  fullPage,
  isRegular,
  type PlanTower,
  towersPage,
} from './requests'

/** Regular detections have another colour than repeated ones. */
const colored = (tower: PlanTower) => ({ ...tower, orderColor: isRegular(tower) ? '#3b9bae' : '#E99A15' })

/** Marks a tower whose record has been saved, but not submitted: such a tower is still listed under "待检测". */
const savedMark = ({ status }: PlanTower, tab: string): RowLook =>
  tab === '1' && String(status) === '1' ? { right: '已保存，待提交', tone: 'warn' } : {}

/** The towers of one supervision plan. The request for them tells the server where the user stands. */
export function jsjdDayTowerPatrolCtrl({ item: plan }: { item: DayPlan }) {
  context.towerPatrolType ??= '1'
  const isShown = whetherShown()
  const ofPlan = (tower: PlanTower) => ({ ...tower, projectName: plan.projectName, detectionType: plan.detectionType })

  /** The tower that was tapped last, until the server has said whether the user is near enough. */
  const awaited = ref<string>()
  /** Opens the form, if the server finds that the user is near enough. */
  async function gotoJianCe(tower: PlanTower) {
    const isDoubleTap = awaited.value === tower.id
    if (isDoubleTap) return
    awaited.value = tower.id
    try {
      const at = await getPosition()
      const answer = await checkDistance(tower.id, at)
      // nothing covers the list meanwhile: the user may have left it, or tapped on another tower
      if (!isShown() || awaited.value !== tower.id) return
      if (!ok(answer, '0')) return void alert('杆塔检测', refusalOr(answer))
      void ask('jsjdDayPatrolJianCe', { item: ofPlan(tower), addr: at.addr }).then(record => {
        if (record) noteRecord(tower, record)
      })
    } finally {
      if (awaited.value === tower.id) awaited.value = undefined
    }
  }
  /**
   * Puts the new record into the tower's row: without signal the list may not load again, and a tap on the old row
   * would begin another record.
   */
  function noteRecord(tower: PlanTower, { patrolRecordId, finished }: Recorded) {
    const row = screen.rows.find(({ id }) => id === tower.id)
    if (finished) screen.list.remove(({ id }) => id === tower.id)
    else if (row) Object.assign(row, { status: '1', patrolRecordId })
    count('2', Number(screen.counts[2]) + (finished ?? 0))
  }
  /**
   * What the user has entered and not sent, though the tower is done: he has gone on after a submission whose answer got
   * lost, or a colleague was quicker.
   */
  function isLeftOver(tower: PlanTower, tab: string) {
    return tab === '2' && hasDraft(detectionDraft(tower))
  }
  const gotoLeftOver = (tower: PlanTower) => ask('jsjdDayPatrolJianCe', { item: ofPlan(tower), addr: '' })
  const gotoDetails = (tower: PlanTower) => goto('jsjdDayPatrolDetails', { item: ofPlan(tower) })
  function open(tower: PlanTower, tab: string) {
    if (tab === '2') gotoDetails(tower)
    // not awaited: the list would take no tap on another tower until this one is done
    else void gotoJianCe(tower)
  }

  const screen: ListScreen<ReturnType<typeof colored>> = listScreen({
    title: plan.name || '监督杆塔',
    empty: '暂无杆塔',
    tabs: {
      items: [
        { code: '1', label: '待检测', due: true },
        { code: '2', label: '已检测' },
      ],
      kept: 'towerPatrolType',
      showsZero: true,
    },
    async pages({ pageNo, tab }) {
      const page = await towersPage(pageNo, plan, tab, await getPosition({ approximate: true }))
      if ('refused' in page) return page
      // the plan was read before its list opened, and a colleague may work on it too
      if (!page.more) count(tab, (pageNo - 1) * fullPage + page.rows.length)
      return { ...page, rows: page.rows.map(colored) }
    },
    key: tower => tower.id,
    row: (tower, tab) => ({
      title: tower.towerName,
      ...savedMark(tower, tab),
      // on a weak signal the check takes half a minute, in which the tap would seem to have done nothing
      ...(awaited.value === tower.id && { right: '正在核对距离...', tone: undefined }),
    }),
    open,
    actions: (tower, tab) => [
      { label: '风险记录', run: () => goto('defectsNewList', { item: tower }) },
      { label: '上报', run: () => gotoDefectReport(tower, '选择上报类型') },
      isLeftOver(tower, tab) && { label: '未提交的内容', run: () => gotoLeftOver(tower) },
      { label: tab === '2' ? '查看' : '检测', look: 'main', run: () => open(tower, tab) },
    ],
  })

  /** Writes the numbers of towers into the tabs: one has so many, and the other the rest of the plan's. */
  function count(tab: string, towers: number) {
    const total = Number(plan.towerNumbers) || 0
    Object.assign(screen.counts, { [tab]: towers, [tab === '1' ? '2' : '1']: Math.max(0, total - towers) })
  }
  count('2', Number(plan.yxsTowerNums) || 0)
  return screen
}

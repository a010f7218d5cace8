import { context } from '@/core/context'
import { alert, once } from '@/core/feedback'
import { ok } from '@/core/http'
import { getPosition } from '@/core/position'
import { ask, goto, stillHere } from '@/core/screens'
import { gotoDefectReport } from '@/domain/towers/nearby'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import type { RowLook } from '@/kit/list/listTable'
import type { Recorded } from './jsjdDayPatrolJianCe'
import { checkDistance, type DayPlan, isRegular, type PlanTower, towersPage } from './requests'

const colored = (tower: PlanTower) => ({ ...tower, orderColor: isRegular(tower) ? '#3b9bae' : '#E99A15' })

/** How far a tower has come, where its tab does not say so. */
const standing = ({ status }: PlanTower, tab: string): RowLook =>
  tab === '1' && String(status) === '1' ? { right: '已保存，待提交', tone: 'warn' } : {}

/** The towers of one supervision plan, as the server lists them for where the user stands. */
export function jsjdDayTowerPatrolCtrl({ item: plan }: { item: DayPlan }) {
  context.towerPatrolType ??= '1'
  const inFront = stillHere()
  const ofPlan = (tower: PlanTower) => ({ ...tower, projectName: plan.projectName, detectionType: plan.detectionType })

  /** The server says whether the phone is near enough. */
  const gotoJianCe = once(async (tower: PlanTower) => {
    const at = await getPosition()
    const answer = await checkDistance(tower.id, at)
    if (!inFront()) return
    if (!ok(answer, '0')) return void alert('杆塔检测', answer.flag ?? '')
    void ask('jsjdDayPatrolJianCe', { item: ofPlan(tower), addr: at.addr }).then(record => {
      if (record) take(tower, record)
    })
  })
  /**
   * The row learns of its record at once: renewed rows need a fix and signal, and until then it would begin a second
   * one.
   */
  function take(tower: PlanTower, { patrolRecordId, finished }: Recorded) {
    if (finished) screen.list.remove(row => row.id === tower.id)
    else Object.assign(screen.rows.find(row => row.id === tower.id) ?? {}, { status: '1', patrolRecordId })
    count(finished)
  }
  const gotoDetails = (tower: PlanTower) => goto('jsjdDayPatrolDetails', { item: ofPlan(tower) })
  const open = (tower: PlanTower, tab: string) => (tab === '2' ? gotoDetails(tower) : gotoJianCe(tower))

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
      const page = await towersPage(pageNo, plan, tab, await getPosition())
      return 'refused' in page ? page : { ...page, rows: page.rows.map(colored) }
    },
    key: tower => tower.id,
    renewsOnReturn: true,
    row: (tower, tab) => ({ title: tower.towerName, ...standing(tower, tab) }),
    open,
    actions: (tower, tab) => [
      { label: '风险记录', run: () => goto('defectsNewList', { item: tower }) },
      { label: '上报', run: () => gotoDefectReport(tower, '选择上报类型') },
      { label: tab === '2' ? '查看' : '检测', look: 'main', run: () => open(tower, tab) },
    ],
  })

  let done = Number(plan.yxsTowerNums) || 0
  function count(submitted = 0) {
    done += submitted
    Object.assign(screen.counts, { 1: Math.max(0, (Number(plan.towerNumbers) || 0) - done), 2: done })
  }
  count()
  return screen
}

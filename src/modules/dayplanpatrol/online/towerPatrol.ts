import { context } from '@/core/context'
import { getPosition, type Position } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { worksOn } from '@/domain/danger/dayPlan'
import { doneOffline, phoneRows } from '@/domain/local/phoneRows'
import { myVisits, visits } from '@/domain/local/visits'
import { travelToTower } from '@/domain/towers/patrolEntry'
import { listScreen } from '@/kit/list'
import { gotoDefectsReport, hasQX } from './problems'
import { type DayPlan, nameOf, planNow, type PlanTower, towersDone, towersLeft, towersPage } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The tab of a plan's towers: "1" to patrol, "2" patrolled. */
    towerPatrolType?: '1' | '2'
  }
}

export interface TowerPatrolParams {
  item: DayPlan
}

/** Whether the tower is being patrolled or done; nothing before its patrol has begun. */
function progress({ opId, opstatus }: PlanTower, tab: string) {
  if (tab === '2' || String(opstatus) === '2') return '已完成'
  return opId ? '巡视中' : undefined
}

/** The tower in one line. Its problems have lines of their own: only a sound tower is called so here. */
const summary = (tower: PlanTower, progress?: string) =>
  [progress, `地形：${tower.towerLandformStr || '未知'}`, hasQX(tower) === '0' && '健康'].filter(Boolean).join('　')

/** The towers of one day plan, as the server lists them for where the user stands. */
export function towerPatrolCtrl({ item: plan }: TowerPatrolParams) {
  context.towerPatrolType ??= '1'
  worksOn(plan.id)
  /** The first list after the user has come to the screen has pages of ten towers, later ones have six. */
  let isFirstList = true
  whenOutdated(() => (isFirstList = true))
  /** All pages of a list are asked for by the same position and size: else towers would come twice or not at all. */
  let paging: { pageNum: number; near: Promise<Position> }
  const madeOffline = phoneRows(() => visits.all({ ...myVisits(), day_task_id: plan.id, remark: null }))
  function progressHere(tower: PlanTower, tab: string) {
    const visit = madeOffline.rows.value.find(({ opobjid }) => opobjid === tower.id)
    return visit ? doneOffline(visit.opstatus === '2') : progress(tower, tab)
  }

  function gotoQianDao(tower: PlanTower) {
    // a professional patrol, without supervision; the list has brought the tower's dangers
    const qianDaoTowerParams = Object.assign(tower, { richang_type: 1, notQueryDanger: true, jianchaxunshi: '0' })
    goto('manualPatrolQianDao', { qianDaoTowerParams, whDayTaskItem: plan })
  }

  const counts = () => ({ 1: towersLeft(plan), 2: towersDone(plan) })
  const screen = listScreen<PlanTower>({
    title: nameOf(plan),
    empty: '暂无杆塔',
    tabs: {
      items: [
        { code: '1', label: '待巡视', due: true },
        { code: '2', label: '已巡视' },
      ],
      kept: 'towerPatrolType',
      counts,
      showsZero: true,
    },
    async pages({ pageNo, tab }) {
      madeOffline.renew()
      if (pageNo === 1) paging = { pageNum: isFirstList ? 10 : 6, near: getPosition({ approximate: true }) }
      isFirstList = false
      const { pageNum, near } = paging
      return towersPage(pageNo, { plan, opstatus: tab, pageNum, near: await near })
    },
    key: tower => tower.id,
    row: (tower, tab) => ({
      title: tower.towerName,
      right: tower.distance,
      tone: 'main',
      lines: [summary(tower, progressHere(tower, tab))],
    }),
    open: gotoQianDao,
    actions: (tower, tab) => [
      { label: '导航', run: () => travelToTower(tower) },
      { label: '记录', run: () => goto('defectsNewList', { item: tower }) },
      { label: '上报', run: () => gotoDefectsReport(tower) },
      { label: tab === '2' ? '查看' : '巡视', look: 'main', run: () => gotoQianDao(tower) },
    ],
  })
  // the office may have given the plan other towers meanwhile
  whenOutdated(async () => {
    const { planTowerNums, cTowerNums } = (await planNow(plan.id)) ?? plan
    Object.assign(plan, { planTowerNums, cTowerNums })
    Object.assign(screen.counts, counts())
  })
  return screen
}

import { context } from '@/core/context'
import { getPosition, type Position } from '@/core/position'
import { goto, onShown } from '@/core/screens'
import { travelToTower } from '@/domain/towers/patrolEntry'
import { listScreen } from '@/kit/list/listScreen'
import { gotoDefectsReport, hasQX } from './problems'
import { type DayPlan, nameOf, type PlanTower, towersDone, towersLeft, towersPage } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The tab of a plan's towers: "1" to patrol, "2" patrolled. */
    towerPatrolType?: '1' | '2'
  }
}

export interface TowerPatrolParams {
  item: DayPlan
}

/** Where the patrol of a tower stands, without a word where none has begun. */
function standing({ opId, opstatus }: PlanTower, tab: string) {
  if (tab === '2' || String(opstatus) === '2') return '已完成'
  return opId && '巡视中'
}

/** What is wrong at the tower stands below, line by line: only a sound one needs a word. */
const about = (tower: PlanTower, tab: string) =>
  [standing(tower, tab), `地形：${tower.towerLandformStr || '未知'}`, hasQX(tower) === '0' && '健康']
    .filter(Boolean)
    .join('　')

/** The towers of one day plan, as the server lists them for where the user stands. */
export function towerPatrolCtrl({ item: plan }: TowerPatrolParams) {
  context.towerPatrolType ??= '1'
  let opening = true
  onShown(() => (opening = true))
  /** All pages are asked for with the place and the size of the first: else towers would come twice or not at all. */
  let first: { pageNum: number; near: Promise<Position> }

  function gotoQianDao(tower: PlanTower) {
    const qianDaoTowerParams = Object.assign(tower, { richang_type: 1, notQueryDanger: true, jianchaxunshi: '0' })
    goto('manualPatrolQianDao', { qianDaoTowerParams, whDayTaskItem: plan })
  }

  return listScreen<PlanTower>({
    title: nameOf(plan),
    empty: '暂无杆塔',
    tabs: {
      items: [
        { code: '1', label: '待巡视', due: true },
        { code: '2', label: '已巡视' },
      ],
      kept: 'towerPatrolType',
      counts: () => ({ 1: towersLeft(plan), 2: towersDone(plan) }),
      showsZero: true,
    },
    async pages({ pageNo, tab }) {
      if (pageNo === 1) first = { pageNum: opening ? 10 : 6, near: getPosition() }
      opening = false
      const { pageNum, near } = first
      return towersPage(pageNo, { plan, opstatus: tab, pageNum, near: await near })
    },
    key: tower => tower.id,
    renewsOnReturn: true,
    row: (tower, tab) => ({
      title: tower.towerName,
      right: tower.distance,
      tone: 'main',
      lines: [about(tower, tab)],
    }),
    open: gotoQianDao,
    actions: (tower, tab) => [
      { label: '导航', run: () => travelToTower(tower) },
      { label: '记录', run: () => goto('defectsNewList', { item: tower }) },
      { label: '上报', run: () => gotoDefectsReport(tower) },
      { label: tab === '2' ? '查看' : '巡视', look: 'main', run: () => gotoQianDao(tower) },
    ],
  })
}

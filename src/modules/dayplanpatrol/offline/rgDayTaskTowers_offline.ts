import { context } from '@/core/context'
import { pick } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { goto, returnTo } from '@/core/screens'
import { planTowers } from '@/domain/local/plans'
import { myVisits, visits } from '@/domain/local/visits'
import { nearestFirst, placeOfList, withDangers } from '@/domain/offlineVisit/listedTowers'
import { contains, listScreen } from '@/kit/list'
import type { PlanRow } from './rgDayTask_offline'

declare module '@/core/context' {
  interface Context {
    /** Within how many metres a plan's towers are listed without signal; 0 lists all. */
    rgshTowerDistance?: number
  }
}

const pageSize = 10
const limits = [5000, 10_000, 15_000, 0]
const limitText = (metres: number) => (metres ? `${metres / 1000}公里以内` : '全部')

/** The towers of a plan, each with the user's visit there. */
async function towersOf(plan: PlanRow) {
  const day_task_id = plan.id
  const visitsOfPlan = await visits.all({ ...myVisits(), day_task_id })
  return (await planTowers.all({ day_task_id, user_id: context.user.id })).map(tower => {
    const visit = visitsOfPlan.findLast(({ opobjid }) => opobjid === tower.tower_id)
    return {
      ...tower,
      towerNo: tower.tower_no,
      towerName: tower.tower_name,
      lineId: tower.line_id,
      lineName: tower.line_name,
      dayTaskId: day_task_id,
      planType: plan.planType,
      type: plan.type,
      opid: visit?.opid,
      /** The state of the visit. Before there is one, "3" says that the tower's position has been checked. */
      opstatus: visit?.opstatus ?? (tower.status === '3' ? '3' : undefined),
    }
  })
}
type PlanTowerRow = Awaited<ReturnType<typeof towersOf>>[number]
export type PlanTowerItem = Pick<PlanTowerRow, 'id' | 'tower_id' | 'dayTaskId'> & Partial<PlanTowerRow>

export function rgDayTaskTowersOfflineCtrl({ item: plan }: { item: PlanRow }) {
  const limit = () => context.rgshTowerDistance!
  context.rgshTowerDistance ??= 3000
  // under trees or in the car there may be no position: the towers then stand in the plan's order
  const place = placeOfList(quiet => getPosition({ quiet }).catch(() => undefined))
  let position: Position | undefined

  async function towersAround() {
    const towers = await towersOf(plan)
    if (!position) return towers.map(tower => ({ ...tower, distance: '未知' }))
    return nearestFirst(towers, position, '').filter(tower => !limit() || tower.distanceNum <= limit())
  }
  async function loadDayTaskTowers({ pageNo, text }: { pageNo: number; text: string }) {
    // all pages are sorted from one position, or rows would change places between them
    if (pageNo === 1) position = await place.at()
    const matches = (await towersAround()).filter(tower => contains(tower.towerName, text))
    const rows = await withDangers(matches.slice((pageNo - 1) * pageSize, pageNo * pageSize), row => row.tower_id)
    return { rows, more: matches.length > pageNo * pageSize }
  }
  /** The user chooses how far away towers are listed. Returns true when he has. */
  async function showSetting() {
    const chosen = await pick('', limits, limitText)
    if (chosen !== undefined) context.rgshTowerDistance = chosen
    return chosen !== undefined
  }

  const screen = listScreen({
    title: '巡视杆塔',
    pages: loadDayTaskTowers,
    get empty() {
      return limit() ? `${limitText(limit())}没有该计划的杆塔，可在右上角调整范围` : '暂无杆塔'
    },
    search: { placeholder: '杆塔名称' },
    renewsOnReturn: false,
    open: item => goto('rgQianDao_offline', { item }),
    corner: () => ({ label: limitText(limit()), run: showSetting, after: 'reload' }),
    back: () => returnTo('rgDayTask_offline'),
  })
  whenOutdated(() => place.renewing(screen.list.renew))
  return { screen, gotoDefectsReport: (item: PlanTowerItem) => goto('rgDangerReport_offline', { item }) }
}

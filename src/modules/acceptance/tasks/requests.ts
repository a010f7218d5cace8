import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import { http, type Params } from '@/core/http'
import type { YsDefect } from '@/domain/acceptance/defect'
import { nameOfTower } from '@/domain/towers/records'
import { serverPage } from '@/kit/list'
import type { Group } from '../defects/requests'
import { initLine, orNone, towersOf } from '../plans/requests'

/** A plan, as the members of its group see it. */
export interface Task {
  /** The plan's. */
  id: string
  planType?: string
  /** With "1" the screen of its towers opens to declare them finished. */
  ysStatus?: string
  /** The type of the group, and its name. */
  panelType?: string
  lName?: string
  /** "1" is the stage of the foundations. */
  ysStage?: string
  planName?: string
  acceptanceDate?: string
}
export interface TaskTower {
  towerId: string
  lineId: string
  lineName?: string
  towerNo?: string
  /** The id of the task in which it was declared finished. */
  ysStatus?: string
}
export const ledgerOf = (tower: TaskTower) => ({
  lineId: tower.lineId,
  towerId: tower.towerId,
  name: nameOfTower(tower),
})

/** A list that comes in one piece. */
const list = <R>(url: string, params: Params) => serverPage<R>(1, { method: 'get', url, params, success: null })

export const getMyRenWuData = (search: string) =>
  list<Task>('/woderenwu/findRenwuForIndex', decodedTwice({ userId: context.user.id, towerno: search }))
export async function getMyRenWuTowerData({ id: planId, planType }: Task, search: string) {
  const towers = await list<TaskTower>('/woderenwu/findRenwuForTower', {
    planId,
    planType,
    ...decodedTwice({ condtion: search }),
  })
  return towers.rows ? { ...towers, rows: await withNames(towers.rows) } : towers
}
/**
 * Adds the names of lines and the numbers of towers, where a task has only their ids. Without an answer for the numbers
 * the list has failed: the user would choose among towers that all look the same.
 */
async function withNames(towers: TaskTower[]): Promise<TaskTower[]> {
  const unnumbered = new Set(towers.flatMap(({ towerNo, lineId }) => (towerNo ? [] : lineId)))
  const numbers = (await Promise.all([...unnumbered].map(lineId => towersOf(lineId)))).flat()
  const lines = towers.every(({ lineName }) => lineName) ? [] : await orNone(initLine())
  return towers.map(tower => ({
    ...tower,
    lineName: tower.lineName || lines.find(({ xlid }) => xlid === tower.lineId)?.lineName,
    towerNo: tower.towerNo || numbers.find(({ id }) => id === tower.towerId)?.towerNo,
  }))
}
export const getqxlistbylineid = ({ towerId }: TaskTower, { majorType: teamType }: Group) =>
  list<YsDefect>('/woderenwu/findqxlistbylineId', { towerId, teamType })

export function endTower({ id: planId }: Task, towers: TaskTower[]) {
  const towerIds = towers.map(tower => tower.towerId).join(',')
  return http({ method: 'post', url: '/woderenwu/endTower', params: { towerIds, planId } })
}

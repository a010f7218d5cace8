import { context } from '@/core/context'
import { http, type Params } from '@/core/http'
import type { YsDefect } from '@/domain/acceptance/defect'
import { uriText } from '@/domain/danger/dangerRecord'
import { serverPage } from '@/kit/list/serverPage'

/** A plan, as the members of its group see it. */
export interface Task {
  /** The plan's. */
  id: string
  planType?: string
  /** With "1" its towers are chosen to be ended. */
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
  /** The id of the task in which it has been ended. */
  ysStatus?: string
}
export const nameOf = ({ lineName = '', towerNo = '' }: TaskTower) => `${lineName} ${towerNo}`

const all = <R>(url: string, params: Params) => serverPage<R>(1, { method: 'get', url, params, success: null })

export const getMyRenWuData = (search: string) =>
  all<Task>('/woderenwu/findRenwuForIndex', { userId: context.user.id, towerno: uriText(search) })
export const getMyRenWuTowerData = ({ id: planId, planType }: Task, search: string) =>
  all<TaskTower>('/woderenwu/findRenwuForTower', { planId, planType, condtion: uriText(search) })
export const getqxlistbylineid = ({ towerId }: TaskTower) =>
  all<YsDefect>('/woderenwu/findqxlistbylineId', { towerId, teamType: context.teamType })

export function endTower({ id: planId }: Task, towers: TaskTower[]) {
  const towerIds = towers.map(tower => tower.towerId).join(',')
  return http({ method: 'post', url: '/woderenwu/endTower', params: { towerIds, planId } })
}

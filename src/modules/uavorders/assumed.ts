/** What no server is known to speak; `docs/servers.md` lists it. */

/** The lists of the to-do record, beside the two that are known. */
export type AssumedCityLists = 'wjList' | 'workTaskList' | 'jjbPlanLogList' | 'uavPlanList' | 'uavPlanWorkTicketList'
export type AssumedProvinceLists =
  | 'yearPlanList'
  | 'monthPlanList'
  | 'weekPlanList'
  | 'workTaskList'
  | 'dayPlanList'
  | 'monthPlanChangeList'
  | 'workTaskChangeList'
  | 'yearPlanChangeList'

/** What a to-do's row shows, as far as it has them. The first of the four names that it has is its title. */
export interface AssumedToDoMembers {
  title?: string
  taskName?: string
  planName?: string
  lineName?: string
  workContent?: string
  createName?: string
  createDate?: string
}

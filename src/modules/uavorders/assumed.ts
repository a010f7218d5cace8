/** What no server is known to speak; `docs/servers/` lists it. */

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

/** What a to-do's row shows. Any member may be missing: the title is the first of the four names that the row has. */
export interface AssumedToDoMembers {
  title?: string
  taskName?: string
  planName?: string
  lineName?: string
  workContent?: string
  createName?: string
  createDate?: string
}

/** The order's list and save on the cloud, named as on the main server. */
export const cloudList = '/plantask/app/uavPlanWorkTicketwh/findgzrwdList'
export const cloudSave = '/plantask/app/uavPlanWorkTicketwh/save'
/** The dictionary of the nature of a drone's work. */
export const natureOfWork = 'UAV_WORK_NATURE'

/** A city's decisions on month plans and their changes: assumed to be the province's codes. */
export const planPassed = '1'
export const planReturned = '2'
/** The decisions on a city order: only the second is known. */
export const orderPassed = '01'
export const orderReturned = '02'
export const permitModes = [
  { value: '1', label: '电话许可' },
  { value: '2', label: '当面许可' },
]
/** The reasons for which an airspace is refused, in their order. */
export const airspaceRefusals = [
  { value: '2', label: '不批准：空域管制' },
  { value: '3', label: '不批准：天气原因' },
  { value: '4', label: '不批准：其他原因' },
]

// ---- members that are shown where the server sends them ----

export interface AssumedOrderMembers {
  lineName?: string
  locationName?: string
  ticketMembersName?: string
  createName?: string
  createDate?: string
  reviewUserName?: string
  permitUserName?: string
  permitTime?: string
  permitMode?: string
}
export interface AssumedReviewRecord {
  reviewUserName?: string
  reviewResultsName?: string
  auditOpinion?: string
  createDate?: string
}
export interface AssumedPlanMembers {
  planName?: string
  lineSection?: string
  remarks?: string
  changeDescription?: string
  changeUserName?: string
  /** The pictures of a city's airspace application. */
  files?: { filePath: string }[]
}

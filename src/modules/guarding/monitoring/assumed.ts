/** Members and requests that no real server is known to have; `docs/servers/` lists them. */

// ---- members of answers: shown if they come ----

export interface AssumedPictureMembers {
  equipName?: string
  lineName?: string
  towerNo?: string
  /** When it was taken. */
  rtime?: string
  /** "1" is a normal picture, any other value an abnormal one. */
  status?: string | number
}
export interface AssumedDeviceMembers {
  lineName?: string
  officeName?: string
}
export interface AssumedWarningMembers {
  lineName?: string
  towerNo?: string
  equipName?: string
  warnTypeName?: string
  warnTimeStr?: string
  warnClflagName?: string
  warnContent?: string
}
/** How many cameras a unit has, and how many were looked through. The names are those of the camera patrol's rates. */
export interface AssumedDeviceCounts {
  officeName?: string
  xunShiSum?: string | number
  firstXunshi?: string | number
  secondXunshi?: string | number
  xunshiRate?: string | number
}
export interface AssumedAlarmMembers {
  /** That of the latest review, as in the order's details: "2" has rejected the disposal. */
  result?: string | number
  alarmTimeStr?: string
  alarmContent?: string
}
export interface AssumedDisposalMembers {
  /** The id that the phone gave it. */
  id?: string
  fileList?: { filePath: string }[]
}
export interface AssumedApprovalMembers {
  approvalPersonnelName?: string
  approvalTimeStr?: string
  approvalOpinion?: string
}
export interface AssumedMonitoringMembers {
  id?: string
  deviceName?: string
  alarmTypeName?: string
  alarmTimeStr?: string
  alarmContent?: string
}
export interface AssumedRecordMembers {
  lineName?: string
  towerNo?: string
  recordTimeStr?: string
  alarmContent?: string
  picList?: { filePath: string }[]
}
export interface AssumedMeasuredValue {
  name?: string
  value?: string | number
  unit?: string
}

// ---- what is sent ----

/** The `type` with which a feedback to a warning is saved. */
export const feedbackType = 2
/** The alarm types that the monitoring list can be narrowed to. */
export const alarmTypes = [
  { value: '1', label: '外力破坏' },
  { value: '2', label: '山火' },
  { value: '3', label: '覆冰' },
  { value: '4', label: '舞动' },
  { value: '5', label: '倾斜' },
]
/** The review of an order's disposal. Only "2", which rejects it, is known. */
export const approvalUrl = '/gdglAlarmPatrol/alarmApproval'
export const approved = '1'
export const rejected = '2'

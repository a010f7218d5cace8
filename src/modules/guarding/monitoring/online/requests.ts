import type { AssumedMeasuredValue, AssumedMonitoringMembers, AssumedRecordMembers } from '../assumed'

/** A record or an alarm of a monitoring device, as it is listed. */
export interface MonitoringRow extends AssumedMonitoringMembers {
  lineId?: string
  towerId?: string
  lineName?: string
  towerNo?: string
}
export interface MonitoringRecord {
  record?: AssumedRecordMembers & { deviceName?: string; deviceType?: string | number; status?: string | number }
  /** What stands first: "1" the measured values, else the pictures. */
  listOrPic?: string | number
  statList?: AssumedMeasuredValue[]
}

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
  /** "1" shows the measured values first, any other value the pictures. */
  listOrPic?: string | number
  statList?: AssumedMeasuredValue[]
}

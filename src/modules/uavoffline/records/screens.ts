/*
 * Registers the city's and the province's record list on one controller, which is imported on
 * demand and told apart by `province`.
 */
import { recordsState } from '@/domain/flight/recordsState'

const records = () => import('./offlineRecords')
const offline = { offline: true }

export const screens = {
  jxUavRecord_offline: recordsState(records, 'offlineRecordsCtrl', { province: false }, offline),
  uavProvincialRecord_offline: recordsState(records, 'offlineRecordsCtrl', { province: true }, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

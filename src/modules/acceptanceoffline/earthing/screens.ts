import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./ysResistance')
const offline = { offline: true }

export const screens = {
  ysResistanceRecord_Offline: listState(file, 'ysResistanceRecord_OfflineCtrl', {}, offline),
  ysResistance_addOffline: measureState(file, 'ysResistance_addOfflineCtrl', {}, offline),
  ysResistanceRecord_OfflineDetail: measureState(file, 'ysResistanceRecord_OfflineDetailCtrl', {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { assignState } from '@/domain/flight/assignState'

const assign = () => import('@/domain/flight/assignParts')
const offline = { offline: true }

export const screens = {
  jxUavDetail_offline: assignState(assign, 'offlineDetailCtrl', { province: false }, offline),
  uavProvincialRecordDetail_offline: assignState(assign, 'offlineDetailCtrl', { province: true }, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

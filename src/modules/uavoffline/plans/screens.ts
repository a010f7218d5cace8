import { listState } from '@/kit/list/listState'

const plans = () => import('./offlinePlans')
const offline = { offline: true }

export const screens = {
  jxFlightPlanList_offline: listState(plans, 'offlinePlansCtrl', { province: false }, offline),
  uavProvincialPlanList_offline: listState(plans, 'offlinePlansCtrl', { province: true }, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }
export const screens = {
  offLineData: listState(() => import('./offLineData'), 'offLineDataCtrl', {}, offline),
  offJgbData: listState(() => import('./offJgbData'), 'offJgbDataCtrl', {}, offline),
  offSagData: listState(() => import('./offSagData'), 'offSagDataCtrl', {}, offline),
  xunshiPlan_offline: listState(() => import('./xunshiPlan_offline'), 'xunshiPlanOfflineCtrl', {}, offline),
  xunshiPlan_offlineDetail: screen(() => import('./planDetails.vue'), { kind: 'patrol' }, offline),
  jsjdPlan_offline: listState(() => import('./jsjdPlan_offline'), 'jsjdPlanOfflineCtrl', {}, offline),
  jsjdTowers_offlineDetail: screen(() => import('./planDetails.vue'), { kind: 'supervision' }, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }

export const screens = {
  faultPatrolList: listState(() => import('./faultPatrolList'), 'faultPatrolListCtrl'),
  faultPatrol: screen(() => import('./faultPatrol.vue')),
  faultPatrolDetail: screen(() => import('./faultPatrolDetail.vue')),
  faultPatrolList_offline: listState(
    () => import('./faultPatrolList_offline'),
    'offineFaultPatrolListCtrl',
    {},
    offline,
  ),
  faultPatrol_offline: screen(() => import('./faultPatrol.vue'), { offline: true }, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

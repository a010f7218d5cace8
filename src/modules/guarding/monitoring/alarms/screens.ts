import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  alarmPatrolList: listState(() => import('./alarmPatrolList'), 'alarmPatrolListCtrl'),
  alarmPatrol: screen(() => import('./alarmPatrol.vue')),
  alarmPatrolDetail: screen(() => import('./alarmPatrolDetail.vue')),
  shenheAlarmOrder: screen(() => import('./shenheAlarmOrder.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

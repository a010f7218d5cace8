import { screen } from '@/core/screens'

export const screens = {
  alarmPatrolList: screen(() => import('./alarmPatrolList.vue')),
  alarmPatrol: screen(() => import('./alarmPatrol.vue')),
  alarmPatrolDetail: screen(() => import('./alarmPatrolDetail.vue')),
  shenheAlarmOrder: screen(() => import('./shenheAlarmOrder.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'

export const screens = {
  manualPatrolList: screen(() => import('./manualPatrolList.vue')),
  towerPatrol: screen(() => import('./towerPatrol.vue')),
  manualPatrolQianDao: screen(() => import('./manualPatrolQianDao.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

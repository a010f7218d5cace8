/*
 * Maps the names of the offline patrol screens to modules imported on demand, and merges that
 * table into the States type of the screens module.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }

export const screens = {
  rgDayTask_offline: listState(() => import('./rgDayTask_offline'), 'rgDayTaskOfflineCtrl', {}, offline),
  rgDayTaskTowers_offline: screen(() => import('./rgDayTaskTowers_offline.vue'), {}, offline),
  rgQianDao_offline: screen(() => import('./rgQianDao_offline.vue'), {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

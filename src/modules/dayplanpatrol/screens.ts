import { screen } from '@/core/screens'
import { towerCheckState } from '@/domain/towerCheck/towerCheckState'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }
const offlineCheck = () => import('./towerCheck/rgJiaoyanTower_offline')
const search = () => import('./fault/faultPatrol.vue')
const searched = () => import('./fault/faultPatrolDetail.vue')

/** Day plans and fault orders; the states in `_offline` work on what was downloaded. */
export const screens = {
  manualPatrolList: screen(() => import('./online/manualPatrolList.vue')),
  towerPatrol: screen(() => import('./online/towerPatrol.vue')),
  manualPatrolQianDao: screen(() => import('./online/manualPatrolQianDao.vue')),
  jiaoyanTower: towerCheckState(() => import('./towerCheck/jiaoyanTower'), 'jiaoyanTowerCtrl'),

  rgDayTask_offline: listState(() => import('./offline/rgDayTask_offline'), 'rgDayTaskOfflineCtrl', {}, offline),
  rgDayTaskTowers_offline: screen(() => import('./offline/rgDayTaskTowers_offline.vue'), {}, offline),
  rgQianDao_offline: screen(() => import('./offline/rgQianDao_offline.vue'), {}, offline),
  rgJiaoyanTower_offline: towerCheckState(offlineCheck, 'rgJiaoyanTowerOfflineCtrl', {}, { ...offline, alone: true }),
  rgDangerReport_offline: screen(
    () => import('@/domain/offlineReport/OfflineReport.vue'),
    { edition: 'dayPlan' },
    offline,
  ),
  rgMyXunshiRecord_offline: listState(
    () => import('./records/rgMyXunshiRecord_offline'),
    'rgMyXunshiRecordOfflineCtrl',
    {},
    offline,
  ),

  faultPatrolList: listState(() => import('./fault/faultPatrolList'), 'faultPatrolListCtrl'),
  faultPatrol: screen(search),
  faultPatrolDetail: screen(searched),
  faultPatrolList_offline: listState(
    () => import('./fault/faultPatrolList_offline'),
    'offineFaultPatrolListCtrl',
    {},
    offline,
  ),
  faultPatrol_offline: screen(search, { offline: true }, offline),
  faultPatrolDetail_offline: screen(searched, { offline: true }, offline),
  faultPatrolRecord_offline: listState(
    () => import('./records/faultPatrolRecord_offline'),
    'offineFaultPatrolRecordCtrl',
    {},
    offline,
  ),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

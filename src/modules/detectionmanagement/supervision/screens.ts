/*
 * Registers the supervision screens by name, each with dynamic imports that load its page or
 * controller on demand.
 */
import { screen } from '@/core/screens'
import { statesOf } from '@/kit/screen/pageState'

const planState = statesOf(() => import('./PlanListPage.vue'))

export const screens = {
  jsjdDayPlanList: planState(() => import('./jsjdDayPlanList'), 'jsjdDayPlanListCtrl'),
  jsjdDayPlanListOffline: planState(
    () => import('./jsjdDayPlanList'),
    'jsjdDayPlanListOfflineCtrl',
    {},
    { offline: true },
  ),
  jsjdDayTowerPatrol: planState(() => import('./jsjdDayTowerPatrol'), 'jsjdDayTowerPatrolCtrl'),
  jsjdDayPatrolJianCe: screen(() => import('./jsjdDayPatrolJianCe.vue')),
  jsjdDayPatrolDetails: screen(() => import('./jsjdDayPatrolDetails.vue')),
}
type Table = typeof screens
/**
 * Declaration merging puts the names of the table into States, so a new screen is added above
 * only.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}

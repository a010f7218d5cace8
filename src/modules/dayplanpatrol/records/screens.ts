/*
 * Registers the offline lists of visits and fault patrols and the patrol's detail screen, loads
 * the code of each only on demand, and adds their types to the app's table of screens.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }
const visits = () => import('./rgMyXunshiRecord_offline')
const faults = () => import('./faultPatrolRecord_offline')

export const screens = {
  rgMyXunshiRecord_offline: listState(visits, 'rgMyXunshiRecordOfflineCtrl', {}, offline),
  faultPatrolRecord_offline: listState(faults, 'offineFaultPatrolRecordCtrl', {}, offline),
  faultPatrolDetail_offline: screen(() => import('../fault/faultPatrolDetail.vue'), { offline: true }, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

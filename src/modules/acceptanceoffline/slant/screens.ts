/*
 * Registers the list, add and detail screens for tower slants kept on the phone, with controllers
 * from `./towerSlant`, and adds their names to the shared `States` type.
 */
import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./towerSlant')
const offline = { offline: true }

export const screens = {
  offline_towerSlantList: listState(file, 'offline_towerSlantListCtrl', {}, offline),
  offline_addTowerSlant: measureState(file, 'offline_addTowerSlantCtrl', {}, offline),
  offline_towerSlantDetail: measureState(file, 'offline_towerSlantDetailCtrl', {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

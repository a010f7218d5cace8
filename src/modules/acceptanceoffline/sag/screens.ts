/*
 * Ties six offline screen names to list and measurement states, whose controllers are found by
 * name in the `./kinds` module. The type of the table is merged into `States` of `@/core/screens`,
 * so a screen added here becomes known to the types there as well.
 */
import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./kinds')
const offline = { offline: true }

export const screens = {
  offline_facheLineList: listState(file, 'offline_facheLineListCtrl', {}, offline),
  offline_addFacheLine: measureState(file, 'offline_addFacheLineCtrl', {}, offline),
  offline_facheLineDetail: measureState(file, 'offline_facheLineDetailCtrl', {}, offline),
  offline_fallochiLineList: listState(file, 'offline_fallochiLineListCtrl', {}, offline),
  offline_addFallochiLine: measureState(file, 'offLine_addFallochiLineCtrl', {}, offline),
  offline_fallochiLineDetai: measureState(file, 'offline_fallochiLineDetaiCtrl', {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

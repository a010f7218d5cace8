/*
 * Registers the list, add and detail screens for sub-spans measured offline, with controllers from
 * `./timeSpan`, and adds their names to the shared `States` type.
 */
import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./timeSpan')
const offline = { offline: true }

export const screens = {
  offline_timeSpanList: listState(file, 'offline_timeSpanListCtrl', {}, offline),
  offline_addTimeSpan: measureState(file, 'offline_addTimeSpanCtrl', {}, offline),
  offline_timeSpanDetail: measureState(file, 'offline_timeSpanDetailCtrl', {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

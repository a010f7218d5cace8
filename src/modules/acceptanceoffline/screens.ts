/*
 * Makes the offline list, add and detail states of the measurement kinds. The kinds share one
 * controller for each of the three sorts of screen, and the `code` handed over with the state
 * tells that controller which kind it serves.
 */
import { statesOfEach } from '@/domain/measure/measurementKinds'
import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }
export const screens = {
  ...statesOfEach('phoneList', code => listState(() => import('./localList'), 'localListCtrl', { code }, offline)),
  ...statesOfEach('phoneAdd', code => measureState(() => import('./localForm'), 'localFormCtrl', { code }, offline)),
  ...statesOfEach('phoneDetail', code =>
    measureState(() => import('./localDetail'), 'localDetailCtrl', { code }, offline),
  ),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

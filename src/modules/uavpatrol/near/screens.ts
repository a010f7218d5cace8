/*
 * Registers the two near-tower lists as screens, with their controllers behind a dynamic import.
 */
import { listState } from '@/kit/list/listState'

const near = () => import('./nearTowers')

export const screens = {
  uavTour: listState(near, 'uavTourCtrl'),
  autoPointFlight: listState(near, 'autoPointFlightCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

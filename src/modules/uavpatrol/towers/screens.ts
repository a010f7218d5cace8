import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const tour = () => import('./flightTour')

export const screens = {
  flightTour: listState(tour, 'flightTourCtrl', { kind: 'city' }),
  provinceFlightTour: listState(tour, 'flightTourCtrl', { kind: 'province' }),
  provinceJiaYanTower: screen(() => import('./provinceJiaYanTower.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

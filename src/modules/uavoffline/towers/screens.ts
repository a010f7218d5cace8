/*
 * Registers the offline tower screens; the two lists share one controller and differ in the `kind`
 * it is given.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const tour = () => import('./offlineTour')
const offline = { offline: true }

export const screens = {
  jxFlightTour_offline: listState(tour, 'offlineTourCtrl', { kind: 'city' }, offline),
  uavProvincialPlanTower_offline: listState(tour, 'offlineTourCtrl', { kind: 'province' }, offline),
  uavProvinceJiaYanTower_offline: screen(() => import('./uavProvinceJiaYanTower_offline.vue'), {}, offline),
}
/**
 * An interface cannot extend a bare `typeof`, so the type is named first.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

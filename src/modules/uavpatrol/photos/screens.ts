import { screen } from '@/core/screens'
import { assignState } from '@/domain/flight/assignState'
import { statesOf } from '@/kit/screen/pageState'

const photosState = statesOf(() => import('./PartPhotosPage.vue'))
const photos = () => import('./partPhotos')
const assign = () => import('@/domain/flight/assignParts')
const report = () => import('./uavReport.vue')

export const screens = {
  flightReocedDetail: photosState(photos, 'flightReocedDetailCtrl'),
  provinceFlightReocedDetail: photosState(photos, 'flightReocedDetailCtrl'),
  patrolFinishDetail: photosState(photos, 'patrolFinishDetailCtrl', { province: false }),
  provincePatrolFinishDetail: photosState(photos, 'patrolFinishDetailCtrl', { province: true }),
  uavDetail: photosState(photos, 'uavDetailCtrl', { onRoute: false }),
  uavAutoFlightDetail: photosState(photos, 'uavDetailCtrl', { onRoute: true }),
  uavReport: screen(report),
  uavAutoFlightDanger: screen(report),
  patrolDetail: assignState(assign, 'patrolDetailCtrl', { province: false }),
  provincePatrolDetail: assignState(assign, 'patrolDetailCtrl', { province: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { listState } from '@/kit/list/listState'

export const screens = {
  uavTour_offline: listState(() => import('./uavTour_offline'), 'uavTour_offlineCtrl', {}, { offline: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

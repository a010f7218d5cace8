import { statesOf } from '@/kit/screen/pageState'

const dispatchState = statesOf(() => import('./DispatchPage.vue'))

export const screens = {
  dispatchDetectionTask: dispatchState(() => import('./dispatchDetectionTask'), 'dispatchDetectionTaskCtrl'),
  xdDetectionTask: dispatchState(() => import('./xdDetectionTask'), 'xdDetectionTaskCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { listState } from '@/kit/list/listState'

export const screens = {
  detectionTask: listState(() => import('./detectionTask'), 'detectionTaskCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

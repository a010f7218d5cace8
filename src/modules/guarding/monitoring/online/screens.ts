import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  jiancelist: listState(() => import('./jiancelist'), 'jiancelistCtrl'),
  onlineMonitoring: screen(() => import('./onlineMonitoring.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

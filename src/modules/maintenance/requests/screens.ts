import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  message: listState(() => import('./message'), 'MessageCtrl'),
  jxTicketdb: screen(() => import('./jxTicketdb.vue')),
  jxgl: screen(() => import('./jxgl.vue')),
  updateSign: screen(() => import('./updateSign.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

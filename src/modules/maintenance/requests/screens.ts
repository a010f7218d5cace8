import { screen } from '@/core/screens'

export const screens = {
  message: screen(() => import('./message.vue')),
  jxTicketdb: screen(() => import('./jxTicketdb.vue')),
  jxgl: screen(() => import('./jxgl.vue')),
  updateSign: screen(() => import('./updateSign.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

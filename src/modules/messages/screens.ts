/*
 * Registers the message screens, each loaded on demand, and adds their names to the typed screen
 * table.
 */
import { screen } from '@/core/screens'

export const screens = {
  messageInform: screen(() => import('./messageInform.vue')),
  myNews: screen(() => import('./myNews.vue')),
  videoChat: screen(() => import('./videoChat.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

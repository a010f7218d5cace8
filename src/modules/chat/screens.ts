import { screen } from '@/core/screens'

export const screens = {
  newJstx: screen(() => import('./newJstx.vue')),
  chatWindow: screen(() => import('./chatWindow.vue')),
  chatLog: screen(() => import('./chatLog.vue')),
  msgBox: screen(() => import('./msgBox.vue')),
  newFriends: screen(() => import('./newFriends.vue')),
  addressBook: screen(() => import('./addressBook.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

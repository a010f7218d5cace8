import { screen, type ScreenTable } from '@/core/screens'
import './push'

export const screens: ScreenTable = {
  messageInform: screen(() => import('./messageInform.vue')),
  myNews: screen(() => import('./myNews.vue')),
  videoChat: screen(() => import('./videoChat.vue')),
}

/*
 * Maps two board screen names to pages behind import() calls, and merges them into States.
 */
import { screen } from '@/core/screens'

export const screens = {
  position: screen(() => import('./position.vue')),
  position_shenji: screen(() => import('./position_shenji.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

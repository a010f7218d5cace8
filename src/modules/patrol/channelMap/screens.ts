/*
 * Registers the map and statistics screens, and adds their names to the `States` type.
 */
import { screen } from '@/core/screens'

export const screens = {
  tongdaoXunshiMap: screen(() => import('./tongdaoXunshiMap.vue')),
  tongdaoAnaylze: screen(() => import('./tongdaoAnaylze.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

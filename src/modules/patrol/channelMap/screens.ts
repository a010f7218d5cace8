import { screen, type ScreenTable } from '@/core/screens'

export const screens: ScreenTable = {
  tongdaoXunshiMap: screen(() => import('./tongdaoXunshiMap.vue')),
  tongdaoAnaylze: screen(() => import('./tongdaoAnaylze.vue')),
}

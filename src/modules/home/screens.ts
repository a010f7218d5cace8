import { screen, type ScreenTable } from '@/core/screens'

export const screens: ScreenTable = {
  index: screen(() => import('./index.vue'), {}, { root: true }),
  signList: screen(() => import('./signList.vue')),
}

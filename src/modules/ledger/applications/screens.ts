import { screen, type ScreenTable } from '@/core/screens'

export const screens: ScreenTable = {
  dsjTzApplyList: screen(() => import('./dsjTzApplyList.vue')),
  sign: screen(() => import('./sign.vue')),
}

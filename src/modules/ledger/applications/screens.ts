import { screen } from '@/core/screens'

export const screens = {
  dsjTzApplyList: screen(() => import('./dsjTzApplyList.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'

export const screens = {
  accidentDetail: screen(() => import('./accidentDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

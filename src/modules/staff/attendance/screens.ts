import { screen } from '@/core/screens'

export const screens = {
  attendance: screen(() => import('./attendance.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

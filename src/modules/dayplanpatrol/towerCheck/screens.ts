import { screen } from '@/core/screens'

export const screens = {
  jiaoyanTower: screen(() => import('./jiaoyanTower.vue')),
  rgJiaoyanTower_offline: screen(() => import('./rgJiaoyanTower_offline.vue'), {}, { offline: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

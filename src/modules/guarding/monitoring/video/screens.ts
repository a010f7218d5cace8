import { screen } from '@/core/screens'

export const screens = { videoInfo: screen(() => import('./videoInfo.vue')) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

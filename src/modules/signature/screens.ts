import { screen } from '@/core/screens'

export const screens = { sign: screen(() => import('./sign.vue')) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

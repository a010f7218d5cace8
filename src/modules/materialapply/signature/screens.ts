import { screen } from '@/core/screens'

const pad = () => import('@/kit/signature/SignScreen.vue')
export const screens = { jcsqSign: screen(pad), bfglSign: screen(pad) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'

export const screens = {
  signaDetectCtrl: screen(() => import('./signaDetect.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

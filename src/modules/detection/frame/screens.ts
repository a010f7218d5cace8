import { screen } from '@/core/screens'

export const screens = {
  signaDetectCtrl: screen(() => import('@/domain/approvals/SignStep.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

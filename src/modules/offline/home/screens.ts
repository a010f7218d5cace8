import { screen } from '@/core/screens'

export const screens = {
  // unlike the other homes no `root`: without a network its exit leads back to where the user came from
  offlineIndex: screen(() => import('./offlineIndex.vue'), {}, { offline: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'

export const screens = { transPictureInfoIndex: screen(() => import('./transPictureInfoIndex.vue')) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

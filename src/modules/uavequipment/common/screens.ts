import { screen } from '@/core/screens'

const pad = () => import('@/kit/signature/SignScreen.vue')
export const screens = {
  uavMaterialSign: screen(pad),
  approvalSign: screen(pad),
  uavQsSign: screen(pad),
  bfSign: screen(pad),
  gdMap: screen(() => import('./gdMap.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

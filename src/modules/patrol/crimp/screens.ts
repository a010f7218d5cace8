import { screen } from '@/core/screens'

export const screens = {
  daoxianyjgk: screen(() => import('./daoxianyjgk.vue')),
  daoxianyjgkList: screen(() => import('./daoxianyjgkList.vue')),
  daoxianyjgkDetail: screen(() => import('./daoxianyjgkDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

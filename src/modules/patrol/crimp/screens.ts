import { screen, type ScreenTable } from '@/core/screens'

export const screens: ScreenTable = {
  daoxianyjgk: screen(() => import('./daoxianyjgk.vue')),
  daoxianyjgkList: screen(() => import('./daoxianyjgkList.vue')),
  daoxianyjgkDetail: screen(() => import('./daoxianyjgkDetail.vue')),
}

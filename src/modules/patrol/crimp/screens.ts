import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  daoxianyjgk: screen(() => import('./daoxianyjgk.vue')),
  daoxianyjgkList: listState(() => import('./daoxianyjgkList'), 'daoxianyjgkListCtrl'),
  daoxianyjgkDetail: screen(() => import('./daoxianyjgkDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

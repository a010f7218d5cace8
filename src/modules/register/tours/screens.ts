import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  hazardTourList: listState(() => import('./hazardTourList'), 'hazardTourListCtrl'),
  hazardTourAdd: screen(() => import('./hazardTourAdd.vue')),
  hazardTourDetail: screen(() => import('./hazardTourDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  wkRepairDefectList: listState(() => import('./wkRepairDefectList'), 'wkRepairDefectListCtrl'),
  wkRepair: screen(() => import('./wkRepair.vue')),
  wkEvaluation: screen(() => import('./wkEvaluation.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const pad = statesOf(() => import('./SignPage.vue'))

export const screens = {
  sskc: screen(() => import('./sskc.vue')),
  scanVisualInspectionInfo: listState(() => import('./materialVisualInspectionInfo'), 'scanVisualInspectionInfoCtrl'),
  materialVisualInspectionInfo: screen(() => import('./materialVisualInspectionInfo.vue')),
  dhys: listState(() => import('./dhys'), 'dhysCtrl'),
  dhysAdd: screen(() => import('./dhysAdd.vue')),
  dhysInfo: screen(() => import('./dhysInfo.vue')),
  dhysSign: pad(() => import('./dhysSign'), 'dhysSignCtrl'),
  damageHandleList: listState(() => import('./damageHandleList'), 'damageHandleListCtrl'),
  damageHandleForm: screen(() => import('./damageHandleForm.vue')),
  materialSign: pad(() => import('./materialSign'), 'materialSignCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  sskc: screen(() => import('./sskc.vue')),
  scanVisualInspectionInfo: listState(() => import('./materialVisualInspectionInfo'), 'scanVisualInspectionInfoCtrl'),
  materialVisualInspectionInfo: screen(() => import('./materialVisualInspectionInfo.vue')),
  dhys: listState(() => import('./dhys'), 'dhysCtrl'),
  dhysAdd: screen(() => import('./dhysAdd.vue')),
  dhysInfo: screen(() => import('./dhysInfo.vue')),
  dhysSign: screen(() => import('./dhysSign.vue')),
  damageHandleList: listState(() => import('./damageHandleList'), 'damageHandleListCtrl'),
  damageHandleForm: screen(() => import('./damageHandleForm.vue')),
  materialSign: screen(() => import('./materialSign.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

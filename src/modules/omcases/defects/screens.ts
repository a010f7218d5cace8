import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const defectList = statesOf(() => import('./DefectListPage.vue'))

/** The defects of the O&M edition; `defectsShenHe…` and `defectsDetailYJ` belong to its older workflow. */
export const screens = {
  defectsReportYJ: screen(() => import('./defectsReportYJ.vue')),
  serchKeysYJ: screen(() => import('./serchKeysYJ.vue')),

  recordShenHeDetailYJ: screen(() => import('./recordShenHeDetailYJ.vue')),
  defectsShenHeDetailYJ: screen(() => import('./defectsShenHeDetailYJ.vue')),
  defectsDetailYJ: screen(() => import('./defectsDetailYJ.vue')),

  recordShenHeYJ: defectList(() => import('./reviewLists'), 'recordShenHeYJCtrl'),
  defectsShenHeYJ: defectList(() => import('./reviewLists'), 'defectsShenHeYJCtrl'),
  defectsListYJ: defectList(() => import('./towerLists'), 'defectsListYJCtrl'),
  towerDefectsListYJ: defectList(() => import('./towerLists'), 'towerDefectsListYJCtrl'),
  dangerRecordListYJ: listState(() => import('./dangerRecordListYJ'), 'dangerRecordListYJCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

/*
 * Maps the state names of the O&M cases and defects to what opens them, and adds these names to
 * the app's typed list of states. Pages and controllers stand behind functions with a dynamic
 * `import()`, so a module is loaded when its function is called and not together with this table.
 * A state has either a page of its own or a shared page that is paired with a controller.
 */
import { screen } from '@/core/screens'
import { searchState } from '@/domain/classification/searchState'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

/**
 * One page serves several states that differ in their controller: `correction` is used for
 * reporting again and for `dangerDangAn`. The controller is given as a module and the name of its
 * export, so renaming the export means changing the text here too.
 */
const correction = statesOf(() => import('./cases/CorrectionPage.vue'))
const filedRecord = statesOf(() => import('./cases/FiledRecordPage.vue'))
/**
 * This page comes from the danger domain, and four lists of defects below share it, two for
 * reviews and two for towers.
 */
const defectList = statesOf(() => import('@/domain/danger/DangerListPage.vue'))

export const screens = {
  dangerRecordReport: screen(() => import('./cases/dangerRecordReport.vue')),
  dangerRecordReReport: correction(() => import('./cases/corrections'), 'dangerRecordReReportCtrl'),
  dangerManage: listState(() => import('./cases/caseLists'), 'dangerManageCtrl'),
  recordDaiBanSJ: listState(() => import('./cases/caseLists'), 'recordDaiBanSJCtrl'),
  dangerDealList: listState(() => import('./cases/caseLists'), 'dangerDealListCtrl'),

  dangerRecordDetails: screen(() => import('./cases/dangerRecordDetails.vue')),
  flowDetail: filedRecord(() => import('./cases/filedRecords'), 'flowDetailCtrl'),
  aqgzsDetails: filedRecord(() => import('./cases/filedRecords'), 'aqgzsDetailsCtrl'),
  dangerDangAn: correction(() => import('./cases/corrections'), 'dangerDangAnCtrl'),
  recordFiles: screen(() => import('./cases/recordFiles.vue')),

  dispatchMission: screen(() => import('./cases/dispatchMission.vue')),
  dispatchTask: screen(() => import('./cases/dispatchTask.vue')),
  missionList: listState(() => import('./cases/missions'), 'missionListCtrl'),
  missionDetail: screen(() => import('./cases/missionDetail.vue')),

  // the defects; `defectsShenHe…` and `defectsDetailYJ` belong to their older workflow
  defectsReportYJ: screen(() => import('./defects/defectsReportYJ.vue')),
  serchKeysYJ: searchState(() => import('./defects/serchKeysYJ'), 'serchKeysYJCtrl'),

  recordShenHeDetailYJ: screen(() => import('./defects/recordShenHeDetailYJ.vue')),
  defectsShenHeDetailYJ: screen(() => import('./defects/defectsShenHeDetailYJ.vue')),
  defectsDetailYJ: screen(() => import('./defects/defectsDetailYJ.vue')),

  recordShenHeYJ: defectList(() => import('./defects/reviewLists'), 'recordShenHeYJCtrl'),
  defectsShenHeYJ: defectList(() => import('./defects/reviewLists'), 'defectsShenHeYJCtrl'),
  defectsListYJ: defectList(() => import('./defects/towerLists'), 'defectsListYJCtrl'),
  towerDefectsListYJ: defectList(() => import('./defects/towerLists'), 'towerDefectsListYJCtrl'),
  dangerRecordListYJ: listState(() => import('./defects/dangerRecordListYJ'), 'dangerRecordListYJCtrl'),
}
/**
 * The alias is needed because an interface can extend a named type but not a `typeof` expression.
 */
type Table = typeof screens
/**
 * Declaration merging adds the keys of the table to `States`, so a new entry in `screens` is known
 * to the types without a second list.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}

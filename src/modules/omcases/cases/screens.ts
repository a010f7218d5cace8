import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const correction = statesOf(() => import('./CorrectionPage.vue'))
const filedRecord = statesOf(() => import('./FiledRecordPage.vue'))

export const screens = {
  dangerRecordReport: screen(() => import('./dangerRecordReport.vue')),
  dangerRecordReReport: correction(() => import('./corrections'), 'dangerRecordReReportCtrl'),
  dangerManage: listState(() => import('./caseLists'), 'dangerManageCtrl'),
  recordDaiBanSJ: listState(() => import('./caseLists'), 'recordDaiBanSJCtrl'),
  dangerDealList: listState(() => import('./caseLists'), 'dangerDealListCtrl'),

  dangerRecordDetails: screen(() => import('./dangerRecordDetails.vue')),
  flowDetail: filedRecord(() => import('./filedRecords'), 'flowDetailCtrl'),
  aqgzsDetails: filedRecord(() => import('./filedRecords'), 'aqgzsDetailsCtrl'),
  dangerDangAn: correction(() => import('./corrections'), 'dangerDangAnCtrl'),
  recordFiles: screen(() => import('./recordFiles.vue')),

  dispatchMission: screen(() => import('./dispatchMission.vue')),
  dispatchTask: screen(() => import('./dispatchTask.vue')),
  missionList: listState(() => import('./missions'), 'missionListCtrl'),
  missionDetail: screen(() => import('./missionDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

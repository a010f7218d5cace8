import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  repairApply: listState(() => import('./lists'), 'repairApplyCtrl'),
  repairNewPage: listState(() => import('./lists'), 'repairNewPageCtrl'),
  addRepairApply: screen(() => import('./addRepairApply.vue')),
  repairDetail: screen(() => import('./repairDetail.vue')),
  accidentDetail: screen(() => import('./accidentDetail.vue')),
  wxRecords: listState(() => import('./records'), 'wxRecordsCtrl'),
  wxRecordsPage: listState(() => import('./records'), 'wxRecordsPageCtrl'),
  djRepair: screen(() => import('./djRepair.vue')),
  smDjRepair: screen(() => import('./smDjRepair.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

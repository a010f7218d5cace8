import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const registration = statesOf(() => import('./RegistrationPage.vue'))

export const screens = {
  repairApply: listState(() => import('./lists'), 'repairApplyCtrl'),
  repairNewPage: listState(() => import('./lists'), 'repairNewPageCtrl'),
  addRepairApply: statesOf(() => import('../common/DamagePage.vue'))(
    () => import('./application'),
    'addRepairApplyCtrl',
  ),
  repairDetail: screen(() => import('./repairDetail.vue')),
  accidentDetail: screen(() => import('./accidentDetail.vue')),
  wxRecords: listState(() => import('./records'), 'wxRecordsCtrl'),
  wxRecordsPage: listState(() => import('./records'), 'wxRecordsPageCtrl'),
  djRepair: registration(() => import('./registration'), 'djRepairCtrl'),
  smDjRepair: registration(() => import('./registration'), 'smDjRepairCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

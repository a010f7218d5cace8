import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const lists = () => import('./areaLists')
const formState = statesOf(() => import('./AreaFormPage.vue'))

export const screens = {
  bascTowerAreaConfigList: screen(() => import('./bascTowerAreaConfigList.vue')),
  bascTowerAreaList: listState(lists, 'bascTowerAreaListCtrl'),
  bascTowerAreaRecordList: listState(lists, 'bascTowerAreaRecordListCtrl'),
  basCTowerAreaForm2: formState(() => import('./areaForm'), 'basCTowerAreaForm2Ctrl'),
  basCTowerAreaForm: formState(() => import('./areaForm'), 'basCTowerAreaFormCtrl'),
  basCTowerAreaRecordReport: screen(() => import('./basCTowerAreaRecordReport.vue')),
  basCTowerAreaRecordDerails: screen(() => import('./basCTowerAreaRecordDerails.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

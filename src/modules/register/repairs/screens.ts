import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const lists = () => import('./lists')
export const screens = {
  wkRepairTaskList: listState(lists, 'wkRepairTaskListCtrl'),
  wkRepairDefectList: listState(lists, 'wkRepairDefectListCtrl'),
  wkRepair: screen(() => import('./wkRepair.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

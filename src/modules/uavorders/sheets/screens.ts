import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const lists = () => import('./lists')
export const screens = {
  recordSheetList: listState(lists, 'recordSheetListCtrl'),
  uavDailyList: listState(lists, 'DailyPlanCtrl'),
  recordSheetForm: screen(() => import('./recordSheetForm.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

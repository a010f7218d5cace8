import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./timeSpan')

export const screens = {
  timeSpan: listState(file, 'timeSpanListCtrl'),
  addTimeSpan: measureState(file, 'addTimeSpanCtrl'),
  editTimeSpan: measureState(file, 'addTimeSpanCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

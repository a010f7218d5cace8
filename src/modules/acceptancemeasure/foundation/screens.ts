import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./basicInspect')

export const screens = {
  basicInspect: listState(file, 'basicInspectListCtrl'),
  editBasicInspect: measureState(file, 'editBasicInspectCtrl'),
  basicInspectDetail: measureState(file, 'basicInspectDetailCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

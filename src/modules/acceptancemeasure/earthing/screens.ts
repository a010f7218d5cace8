import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./lineResistance')

export const screens = {
  lineResistance: listState(file, 'lineResistanceListCtrl'),
  addLineResistance: measureState(file, 'addLineResistanceCtrl'),
  editLineResistance: measureState(file, 'addLineResistanceCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

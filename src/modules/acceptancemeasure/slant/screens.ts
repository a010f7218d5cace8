import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./towerSlant')

export const screens = {
  towerSlant: listState(file, 'towerSlantListCtrl'),
  addTowerSlant: measureState(file, 'addTowerSlantCtrl'),
  editTowerSlant: measureState(file, 'addTowerSlantCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

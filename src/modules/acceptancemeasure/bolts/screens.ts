import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./boltRate')

export const screens = {
  boltRate: listState(file, 'boltRateListCtrl'),
  addBoltRate: measureState(file, 'addBoltRateCtrl'),
  editBoltRate: measureState(file, 'addBoltRateCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

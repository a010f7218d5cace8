import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./tubeLine')

export const screens = {
  tubeLine: listState(file, 'tubeLineListCtrl', { type: '1' }),
  tubeLinexj: listState(file, 'tubeLineListCtrl', { type: '2' }),
  tubeLinedn: listState(file, 'tubeLineListCtrl', { type: '3' }),
  tubeLinedj: listState(file, 'tubeLineListCtrl', { type: '4' }),
  addTubeLine: measureState(file, 'addTubeLineCtrl', { status: '1' }),
  editTubeLine: measureState(file, 'addTubeLineCtrl', { status: '1' }),
  editTubeLinexj: measureState(file, 'addTubeLineCtrl', { status: '2' }),
  editTubeLinedn: measureState(file, 'addTubeLineCtrl', { status: '3' }),
  editTubeLinedj: measureState(file, 'addTubeLineCtrl', { status: '4' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

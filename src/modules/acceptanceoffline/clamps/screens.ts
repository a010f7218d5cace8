import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const form = () => import('./addTubeLine')
const records = () => import('./tubeLineList')
const offline = { offline: true }
const detail = measureState(records, 'offline_tubeLineDetailtCtrl', {}, offline)

export const screens = {
  offline_addTubeLine: measureState(form, 'offline_addTubeLineCtrl', { status: '1' }, offline),
  offline_addTubeLinexj: measureState(form, 'offline_addTubeLineCtrl', { status: '2' }, offline),
  offline_addTubeLinedn: measureState(form, 'offline_addTubeLineCtrl', { status: '3' }, offline),
  offline_addTubeLinedj: measureState(form, 'offline_addTubeLineCtrl', { status: '4' }, offline),
  offline_tubeLineList: listState(records, 'offline_tubeLineListCtrl', {}, offline),
  offline_tubeLineDetail: detail,
  offline_tubeLinexjDetail: detail,
  offline_tubeLinednDetail: detail,
  offline_tubeLinedjDetail: detail,
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const records = () => import('./jckyList')
const offline = { offline: true }

export const screens = {
  offline_jckyList: listState(records, 'offline_addJckyListCtrl', {}, offline),
  offline_addJcky: measureState(() => import('./addJcky'), 'offline_addJckyCtrl', {}, offline),
  offline_jckyDetail: measureState(records, 'offline_jckyDetailCtrl', {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

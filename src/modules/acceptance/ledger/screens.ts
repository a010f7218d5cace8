import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const lists = () => import('./lists')
export const screens = {
  ytyzDangerRecord: listState(lists, 'ytyzDangerRecordCtrl'),
  tzgtlb: listState(lists, 'tzgtlbCtrl'),
  ytyz: screen(() => import('./ytyz.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const signState = statesOf(() => import('@/kit/signature/SignScreen.vue'), 'params')
const signing = () => import('./jxgl')
export const screens = {
  message: listState(() => import('./message'), 'MessageCtrl'),
  jxTicketdb: screen(() => import('./jxTicketdb.vue')),
  jxgl: signState(signing, 'JxglCtrl'),
  updateSign: signState(signing, 'updateSignCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const form = statesOf(() => import('./ApprovalPage.vue'))
const kinds = () => import('./approval')
const lists = () => import('./lists')

export const screens = {
  wxshlb: listState(lists, 'WxshlbCtrl'),
  wxsh: form(kinds, 'WxshCtrl'),
  jcshlb: listState(lists, 'JcshlbCtrl'),
  jcsh: form(kinds, 'JcshCtrl'),
  bfshlb: listState(lists, 'BfshlbCtrl'),
  bfsh: form(kinds, 'BfshCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const list = () => import('./flowList')
const form = () => import('./flowForm.vue')
export const screens = {
  lyglTwoList: listState(list, 'flowListCtrl', { kind: 'ly' }),
  wxshlb2: listState(list, 'flowListCtrl', { kind: 'wx' }),
  bfshlb2: listState(list, 'flowListCtrl', { kind: 'bf' }),
  wxsh2: screen(form, { kind: 'wx' }),
  bfsh2: screen(form, { kind: 'bf' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

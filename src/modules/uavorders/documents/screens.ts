import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const lists = () => import('./lists')
export const screens = {
  // a menu passes no parameters: each kind of document has a state
  wjcyxjxl1: listState(lists, 'wjcyxjxlCtrl', { type: '1' }),
  wjcyxjxl2: listState(lists, 'wjcyxjxlCtrl', { type: '2' }),
  wjlist: listState(lists, 'wjlistCtrl'),
  wjsh: screen(() => import('./wjsh.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

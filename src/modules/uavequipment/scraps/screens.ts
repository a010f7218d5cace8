import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const lists = () => import('./lists')
const commit = () => import('./bfOrderCommit.vue')
export const screens = {
  bfApply: listState(lists, 'applyCtrl', { kind: 'scrap' }),
  dsApply: listState(lists, 'applyCtrl', { kind: 'loss' }),
  bfNewPage: listState(lists, 'searchCtrl', { kind: 'scrap' }),
  dsNewPage: listState(lists, 'searchCtrl', { kind: 'loss' }),
  bfAddApply: statesOf(() => import('../common/DamagePage.vue'))(() => import('./application'), 'bfAddApplyCtrl'),
  bfOrderCommit: screen(commit, { brief: false }),
  bfComit: screen(commit, { brief: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

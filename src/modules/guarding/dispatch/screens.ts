import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  dunShouTask: listState(() => import('./lists'), 'dunShouTaskCtrl'),
  dunShouDianList: listState(() => import('./lists'), 'dunShouDianListCtrl'),
  renwupaifa: screen(() => import('./renwupaifa.vue')),
  dunShouTaskAdd: screen(() => import('./dunShouTaskAdd.vue')),
  robotPostion: listState(() => import('./robotPostion'), 'robotPostionCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

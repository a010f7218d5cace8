/*
 * Names the three list screens of acceptance tasks, each loaded on demand, and merges them into
 * the typed table of states.
 */
import { listState } from '@/kit/list/listState'

export const screens = {
  woderenwuForList: listState(() => import('./woderenwuForList'), 'woderenwuForListCtrl'),
  woderenwuForTower: listState(() => import('./woderenwuForTower'), 'woderenwuForTowerCtrl'),
  woderenwuxqForLine: listState(() => import('./woderenwuxqForLine'), 'woderenwuxqForLineCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

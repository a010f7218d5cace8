import { listState } from '@/kit/list/listState'

export const screens = {
  dsjTzApplyList: listState(() => import('./dsjTzApplyList'), 'dsjTzApplyListCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

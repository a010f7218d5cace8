import { listState } from '@/kit/list/listState'

export const screens = {
  olvuDetectionRroblemList: listState(() => import('./problemList'), 'olvuDetectionRroblemListCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

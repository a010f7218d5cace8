import { listState } from '@/kit/list/listState'

export const screens = {
  jcWarningDetail: listState(() => import('./jcWarningDetail'), 'jcWarningDetailCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

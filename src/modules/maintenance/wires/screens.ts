import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  workJdxList: listState(() => import('./workJdxList'), 'workJdxListCtrl'),
  workJdxForm: screen(() => import('./workJdxForm.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  rsApplyList: listState(() => import('./rsApplyList'), 'rsApplyListCtrl'),
  rsApplyForm: screen(() => import('./rsApplyForm.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

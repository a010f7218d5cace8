import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const signature = () => import('./jjbPlanLogSignature.vue')
export const screens = {
  jjbPlanLogSearchList: listState(() => import('./jjbPlanLogSearchList'), 'jjbPlanLogSearchListCtrl'),
  jjbPlanLogAdd: screen(() => import('./jjbPlanLogAdd.vue')),
  jjbPlanLogSignature: screen(signature, { tablet: false }),
  jjbPlanLogIpdSignature: screen(signature, { tablet: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

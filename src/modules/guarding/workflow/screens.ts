import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  yjDsTaskList: listState(() => import('./yjDsTaskList'), 'yjDsTaskListCtrl'),
  yjDsTaskDetail: screen(() => import('./yjDsTaskDetail.vue')),
  signa: screen(() => import('@/domain/approvals/SignStep.vue')),
  signaByMes: screen(() => import('./signaByMes.vue')),
  yjDundianList: listState(() => import('./yjDundianList'), 'yjDundianListCtrl'),
  yjDundianOpList: listState(() => import('./patrolRecords'), 'yjDundianOpListCtrl'),
  yjDundianOpImg: screen(() => import('./yjDundianOpImg.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

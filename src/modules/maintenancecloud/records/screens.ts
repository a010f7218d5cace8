import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  jxRecordTask: listState(() => import('./jxRecordTask'), 'jxRecordTaskCtrl'),
  jxRecordStart: screen(() => import('./jxRecordStart.vue')),
  jxRecordDetail: screen(() => import('./jxRecordDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

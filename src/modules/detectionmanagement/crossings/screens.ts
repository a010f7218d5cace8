import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  acrossCheck: listState(() => import('./acrossCheck'), 'acrossCheckCtrl'),
  addAcrossCheck: screen(() => import('./addAcrossCheck.vue')),
  acrossCheckReport: screen(() => import('./acrossCheckReport.vue')),
  acrossCheckRecord: listState(() => import('./acrossCheckRecord'), 'acrossCheckRecordCtrl'),
  acrossRecordDetails: screen(() => import('./acrossRecordDetails.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

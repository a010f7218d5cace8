import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  dgDwJdkList: listState(() => import('./dgDwJdkList'), 'dgDwJdkListCtrl'),
  dgDwAddRecord: screen(() => import('./dgDwAddRecord.vue')),
  dgDwShenHeDetail: screen(() => import('./dgDwShenHeDetail.vue')),
  dgDwSignUser: screen(() => import('@/kit/signature/SignScreen.vue'), { turned: true, empty: '请先签名!' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

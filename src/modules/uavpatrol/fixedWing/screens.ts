import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  provinceFixPlanDayRecord: listState(() => import('./provinceFixPlanDayRecord'), 'provinceFixPlanDayRecordCtrl'),
  provinceFixPlanDayRecordAdd: screen(() => import('./provinceFixPlanDayRecordAdd.vue')),
  provinceFixPlanDayRecordDetail: screen(() => import('./provinceFixPlanDayRecordDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

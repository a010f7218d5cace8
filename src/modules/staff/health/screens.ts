import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const report = () => import('./dayReport.vue')
export const screens = {
  dayReport: screen(report),
  sysDayReportDetails: screen(report),
  sysUserHealthDayList: listState(() => import('./sysUserHealthDayList'), 'sysUserHealthDayListCtrl'),
  enterApply: screen(() => import('./enterApply.vue')),
  sysUserBaseHealth: screen(() => import('./sysUserBaseHealth.vue')),
  examine: screen(() => import('./examine.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

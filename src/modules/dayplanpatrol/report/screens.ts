import { screen } from '@/core/screens'

const report = () => import('@/domain/offlineReport/OfflineReport.vue')
export const screens = { rgDangerReport_offline: screen(report, { edition: 'dayPlan' }, { offline: true }) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

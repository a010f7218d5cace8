import { screen } from '@/core/screens'

const offline = { offline: true }
const report = () => import('@/domain/offlineReport/OfflineReport.vue')
const list = () => import('./defectsList_offline.vue')

export const screens = {
  defectsReport_offline: screen(report, { edition: 'plain' }, offline),
  defectsReportYJ_offline: screen(report, { edition: 'maintenance' }, offline),
  defectsUpgradesReport_offline: screen(report, { edition: 'upgraded' }, offline),
  serchKeys_offline: screen(() => import('./serchKeys_offline.vue'), {}, offline),
  defectsList_offline: screen(list, { table: 'own' }, offline),
  defectsList_offline2: screen(list, { table: 'ds' }, offline),
  defectsDetail_offline: screen(() => import('./defectsDetail_offline.vue'), {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

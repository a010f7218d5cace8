import { screen } from '@/core/screens'

/** The upgraded form is the usual one; those of the first generation are still opened from older places. */
export const screens = {
  defectsUpgradesReport: screen(() => import('./defectsUpgradesReport.vue')),
  defectsReport: screen(() => import('./defectsReport.vue')),
  defectsReportForSimple: screen(() => import('./defectsReportForSimple.vue')),
  defectsChannelReport: screen(() => import('./defectsChannelReport.vue')),
  reportForToday: screen(() => import('./reportForToday.vue')),
  serchKeys: screen(() => import('@/domain/classification/SearchPage.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

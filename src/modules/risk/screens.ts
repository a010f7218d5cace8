import { screen } from '@/core/screens'
import { searchState } from '@/domain/classification/searchState'
import { statesOf } from '@/kit/screen/pageState'
import type { DangerListName } from './review/dangerLists'
import type { ReviewListName } from './review/reviewLists'
import type { reviews } from './review/reviews'

const listPage = statesOf(() => import('@/domain/danger/DangerListPage.vue'))
const dangerList = (list: DangerListName) => listPage(() => import('./review/dangerLists'), 'dangerListsCtrl', { list })
const reviewList = (list: ReviewListName) => listPage(() => import('./review/reviewLists'), 'reviewListsCtrl', { list })
const review = (review: keyof typeof reviews, readonly = false) =>
  screen(() => import('./review/review.vue'), { review, readonly })
const batch = screen(() => import('./review/batchShenhe.vue'))
const pictures = screen(() => import('./review/imageDetail.vue'))

/** The upgraded screens are the usual ones; those of the first generation are still opened from older places. */
export const screens = {
  defectsUpgradesReport: screen(() => import('./report/defectsUpgradesReport.vue')),
  defectsReport: screen(() => import('./report/defectsReport.vue')),
  defectsReportForSimple: screen(() => import('./report/defectsReportForSimple.vue')),
  defectsChannelReport: screen(() => import('./report/defectsChannelReport.vue')),
  reportForToday: listPage(() => import('./report/ownReports'), 'reportForTodayCtrl'),
  serchKeys: searchState(() => import('@/domain/classification/serchKeys'), 'serchKeysCtrl'),

  daiBanForDangerUpgrades: dangerList('daiBanForDangerUpgrades'),
  daiBanForDangerUpgrades2: dangerList('daiBanForDangerUpgrades2'),
  daiBanForDangerUpgrades3: dangerList('daiBanForDangerUpgrades3'),
  daiBanForDanger: dangerList('daiBanForDanger'),
  daiBanForDanger2: dangerList('daiBanForDanger2'),
  daiBanForDanger3: dangerList('daiBanForDanger3'),
  defectsUpgradesReportList: dangerList('defectsUpgradesReportList'),
  defectsReportList: dangerList('defectsReportList'),
  recordTask: dangerList('recordTask'),
  defectsList: dangerList('defectsList'),
  myDefectsList: dangerList('myDefectsList'),
  defectsUpgradesList: dangerList('defectsUpgradesList'),

  defectsUpgradesShenHe: reviewList('defectsUpgradesShenHe'),
  recordUpgradesShenHe: reviewList('recordUpgradesShenHe'),
  defectsShenHe: reviewList('defectsShenHe'),
  recordShenHe: reviewList('recordShenHe'),
  defectsUpgradesShenHeDetail: review('upgraded'),
  defectsShenHeDetail: review('first'),
  shenhe: review('reported'),
  defectsDetail: review('first', true),
  tailDetail: screen(() => import('./review/tailDetail.vue')),
  batchShenheUpgrades: batch,
  batchShenhe: batch,
  imageAllDetail: pictures,
  imageDetail: pictures,
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import type { DangerListName } from './dangerLists'
import type { ReviewListName } from './reviewLists'
import type { reviews } from './reviews'

const dangerList = (list: DangerListName) => screen(() => import('./dangerList.vue'), { list })
const reviewList = (list: ReviewListName) => screen(() => import('./reviewList.vue'), { list })
const review = (review: keyof typeof reviews, readonly = false) =>
  screen(() => import('./review.vue'), { review, readonly })
const batch = screen(() => import('./batchShenhe.vue'))
const pictures = screen(() => import('./imageDetail.vue'))

/** The upgraded screens are the usual ones; those of the first generation are still opened from older places. */
export const screens = {
  defectsUpgradesShenHe: reviewList('defectsUpgradesShenHe'),
  recordUpgradesShenHe: reviewList('recordUpgradesShenHe'),
  defectsShenHe: reviewList('defectsShenHe'),
  recordShenHe: reviewList('recordShenHe'),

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

  defectsUpgradesShenHeDetail: review('upgraded'),
  defectsShenHeDetail: review('first'),
  shenhe: review('reported'),
  defectsDetail: review('first', true),
  tailDetail: screen(() => import('./tailDetail.vue')),
  batchShenheUpgrades: batch,
  batchShenhe: batch,

  imageAllDetail: pictures,
  imageDetail: pictures,
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

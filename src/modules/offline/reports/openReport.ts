import { once } from '@/core/feedback'
import { goto } from '@/core/screens'
import { companyConfig } from '@/domain/baseData/baseData'
import type { TowerRow } from '@/domain/offlineReport/reportTower'

/** Opens the report form that the company works with: at a tower, or without one for the user to pick. */
export const openOfflineReport = once(async (item?: TowerRow) => {
  const maintenance = (await companyConfig('YUNJIAN_DANGER_FLAG')) === '1'
  goto(maintenance ? 'defectsReportYJ_offline' : 'defectsReport_offline', { item })
})

import { goto } from '@/core/screens'
import { gotoDefectReport } from '@/domain/towers/nearby'
import type { PlanDanger, PlanTower } from './requests'

const isHazard = (danger: PlanDanger) => String(danger.dangerRecordType) === '1'
const recordOf = (danger: PlanDanger) => (isHazard(danger) ? danger.bemrHazardRecord : danger.bemrDefectRecord)

/** "1" the tower has a defect, "2" only other problems, "0" it is sound. */
export function hasQX({ dangers }: PlanTower) {
  if (!dangers) return '0'
  return dangers.some(danger => String(danger.dangerRecordType) === '2') ? '1' : '2'
}

/** A tower's open problems as `DangerLines.vue` shows them. */
export const problemLines = (tower: PlanTower) =>
  (tower.dangers ?? []).map(danger => ({
    label: isHazard(danger) ? '隐患' : '缺陷',
    text: recordOf(danger)?.hazardDescription || recordOf(danger)?.defectContent || danger.recordRemarks || '暂无描述',
    mild: isHazard(danger),
  }))

export const gotoDangerDetail = (danger: PlanDanger) =>
  goto(isHazard(danger) ? 'hazardMyDetail' : 'defectMyDetail', { item: recordOf(danger) ?? danger })

export function gotoDefectsReport(tower: PlanTower) {
  const lineName = tower.basCSection?.basCLine?.lineName ?? tower.lineName
  return gotoDefectReport({ ...tower, lineName }, '选择上报类型')
}

import { applyTypes } from '../common/assumed'
import type { Fact } from '@/kit/record/Facts.vue'
import { overDay, type Requisition, stageOf } from './requests'

const typeText = (code?: string) => applyTypes.find(({ value }) => value === String(code))?.label ?? code
export function requisitionFacts(requisition: Requisition): Fact[] {
  const stage = stageOf(requisition)
  return [
    ['状态', stage.right, stage.tone],
    ['申请单号', requisition.applyNo],
    ['申请部门', requisition.applyDept],
    ['申请人', requisition.applicant],
    ['申请类型', typeText(requisition.applyType)],
    ['申请原因', requisition.reason],
    ['归还日期', overDay(requisition)],
    ['审批备注', requisition.remarks],
  ]
}

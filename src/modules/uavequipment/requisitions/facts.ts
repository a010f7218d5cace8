import { applyTypes } from '../common/assumed'
import { overDay, type Requisition, stageText } from './requests'

const typeText = (value?: string) => applyTypes.find(one => one.value === String(value))?.label ?? value
export const requisitionFacts = (one: Requisition) =>
  [
    ['申请单号', one.applyNo],
    ['状态', stageText(one)],
    ['申请部门', one.applyDept],
    ['申请人', one.applicant],
    ['申请类型', typeText(one.applyType)],
    ['申请原因', one.reason],
    ['归还日期', overDay(one)],
    ['审批备注', one.remarks],
  ] as const

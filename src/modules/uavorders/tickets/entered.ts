import { pickDate, since } from '@/kit/dates/pickDate'
import type { Field } from '@/kit/form'
import type { Entered, Key, Kind } from './kinds'
import { permitModes } from './requests'

export const labels: Record<Key, string> = {
  actComment: '审核意见',
  premitMode: '许可方式',
  permitUser: '许可人',
  permitTimeStr: '许可时间',
  actualStartStr: '实际开始时间',
  finishTimeStr: '结束时间',
  reportDateStr: '汇报日期',
  reportMethod: '汇报方式',
  systemState: '巡检系统状况',
  specialGuardian: '专责监护人',
  guardianContent: '监护内容',
  otherMatters: '其他事项',
  teamMembers: '小组成员',
  remarks: '备注',
}
export const nothingEntered = () => Object.fromEntries(Object.keys(labels).map(key => [key, ''])) as Record<Key, string>

/** Whether the field is a time that the user sees, and cannot change. */
const isFixedTime = (key: Key, { fixedTimes }: Kind) =>
  ['permitTimeStr', 'actualStartStr', ...(fixedTimes ? ['finishTimeStr', 'reportDateStr'] : [])].includes(key)

/** How a field is filled; `mayPick` is asked before the user can choose a day. */
export function fieldOf(key: Key, kind: Kind, mayPick: () => Promise<boolean>): Field<Entered> {
  const field = { key, label: labels[key], readonly: isFixedTime(key, kind) }
  async function choose(entered: Entered) {
    if (!(await mayPick())) return
    const day = await pickDate({ title: field.label, value: entered[key], ...since(2016) })
    return day ? { [key]: day } : undefined
  }
  switch (key) {
    case 'premitMode':
      return { ...field, type: 'radio', dict: permitModes }
    case 'finishTimeStr':
    case 'reportDateStr':
      return { ...field, choose }
    case 'guardianContent':
      return { ...field, placeholder: '监护的人员、地点及具体工作' }
    default:
      return field
  }
}

import { shallowRef } from 'vue'
import { ok } from '@/core/http'
import { spokenTime } from '@/kit/dates/format'
import { loadOnce } from '@/kit/load'
import { getRecordDetail, type WingRecord } from './requests'

const labels: [keyof WingRecord, string][] = [
  ['towerSection', '杆塔区段'],
  ['intimeStr', '起飞时间'],
  ['outTimeStr', '降落时间'],
  ['flyDistance', '飞行里程'],
  ['inXxdz', '起降地点'],
  ['uavUserName', '作业人员'],
  ['uavType', '无人机型号'],
  ['opuserName', '记录人'],
  ['remark', '备注'],
]

const isTime = (member: keyof WingRecord) => member === 'intimeStr' || member === 'outTimeStr'

/** One flight of a fixed wing, as the cloud has it. */
export function provinceFixPlanDayRecordDetailCtrl({ item }: { item: WingRecord }) {
  const record = shallowRef<WingRecord>()
  const state = loadOnce(async () => {
    const answer = await getRecordDetail(item.id)
    record.value = ok(answer, '1') ? answer?.t : undefined
    return !!record.value
  })
  const textOf = (member: keyof WingRecord) => {
    const value = record.value?.[member]
    return isTime(member) ? spokenTime(value) : value
  }
  return { state, facts: () => labels.map(([member, label]) => [label, textOf(member)] as const) }
}

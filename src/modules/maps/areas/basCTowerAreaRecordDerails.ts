import { computed, reactive, shallowRef } from 'vue'
import { timeText } from '@/core/dates'
import { asList } from '@/core/locals'
import { dictItems, type Items } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import type { Fact } from '@/kit/record/Facts.vue'
import { onServer } from '@/kit/record/storedFiles'
import { type AreaRecord, getRecordByRecordId, type Stat } from './requests'

/** One inspection of an area. */
export function basCTowerAreaRecordDerailsCtrl(id: string) {
  const record = shallowRef<AreaRecord>()
  const dictionaries = reactive<Record<string, Items | undefined>>({})
  const labelOf = (type: string, value: unknown) =>
    dictionaries[type]?.find(item => String(item.value) === String(value))?.label

  const state = loadOnce(async () => {
    record.value = await getRecordByRecordId(id)
    if (!record.value) return false
    // the record is shown without waiting for its labels
    const types = new Set(['yes_no', ...asList(record.value.stats).flatMap(stat => stat.kpiDict || [])])
    for (const type of types) void dictItems(type).then(items => (dictionaries[type] = items))
  })

  const facts = computed((): Fact[] => {
    const { lineName, towerName, areaName, alarm, userName, deptName, recordDate, remarks } = record.value ?? {}
    return [
      ['所属线路', lineName],
      ['上报杆塔', towerName],
      ['管控类型', areaName],
      ['是否告警', labelOf('yes_no', alarm) ?? '未知', String(alarm) === '1' && 'bad'],
      ['上报人', userName],
      ['上报班组', deptName],
      ['上报时间', recordDate && timeText(recordDate)],
      ['描述：', remarks],
    ]
  })
  function shownValue({ kpiValue, kpiDict, ispic }: Stat) {
    if (String(ispic) === '1') return { picture: onServer(kpiValue), text: '' }
    const text = kpiDict ? (labelOf(kpiDict, kpiValue) ?? '暂无数据') : kpiValue
    return { picture: '', text }
  }
  const stats = computed(() =>
    asList(record.value?.stats).map(stat => ({
      kpiName: stat.kpiName,
      unit: stat.kpiUnit || '*',
      ...shownValue(stat),
    })),
  )
  return { state, facts, stats }
}

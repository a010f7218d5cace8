import { computed, reactive, ref, shallowRef } from 'vue'
import { playAudio } from '@/core/downloads'
import { asList } from '@/core/locals'
import { resultTone } from '@/domain/detection/results'
import type { Field } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { resultOf, type TaskRecord } from '../tasks/requests'
import { kpiFields, type Values } from './kpiFields'
import { findItemTree, kpiDict, type KpiRecord, kpiStatData, type KpiTree } from './requests'

export interface DetailParams {
  /** A record, or the finished task that it belongs to. */
  item: KpiRecord | TaskRecord
  code?: string
}
const conclusion: Field<KpiRecord>[] = [
  { key: 'kpiStatis', label: '结论', dict: kpiDict('KPI_STATIS'), when: record => !!record.kpiStatis },
]

/** One inspection: its check-in, and the values of its items. */
export function xunjianDetailCtrl({ item, code }: DetailParams) {
  const record: KpiRecord = item
  const task = 'kpiId' in item && 'taskId' in item ? item : undefined
  const result = task && resultOf(task)
  const tree = shallowRef<KpiTree>()
  const values = reactive<Values>({})
  /** The label of the button that plays the recording: what a tap does, or how the playing goes. */
  const recording = ref('播放录音')

  const state = loadOnce(async () => {
    tree.value = await findItemTree(code)
  })
  const measured = loadOnce(async () => {
    const recordId = task?.recordId || item.id
    const stored = asList(await kpiStatData(recordId))
    for (const { itemId, itemValue } of stored) values[itemId] = itemValue
  })

  return {
    title: computed(() => tree.value?.olvuXjKpi?.name ?? '巡检详情'),
    state,
    measured,
    record,
    facts: [
      ['任务名称', task?.taskName],
      ['杆塔', record.objNames ?? task?.towerName],
      ['签到时间', record.signDateStr],
      ['签到地点', record.location],
      ['结果', result, resultTone(result)],
      ['备注', task ? undefined : record.remarks],
    ] as const,
    conclusion,
    // a choice is stored as its value or as its label: either way the label is shown
    parts: computed(() =>
      kpiFields(asList(tree.value?.olvuXjKpiItems), ({ dictType }) => (dictType ? { dict: kpiDict(dictType) } : {})),
    ),
    values,
    recording,
    // its path comes with its first slash or without
    play: () => playAudio(record.signAudio!.replace(/^\/?/, '/'), label => (recording.value = label)),
  }
}

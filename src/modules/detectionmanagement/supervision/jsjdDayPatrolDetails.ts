import { computed, shallowRef } from 'vue'
import { asList } from '@/core/locals'
import { resultTone } from '@/domain/detection/results'
import { loadOnce, unrefused } from '@/kit/load'
import { detectionResults } from './assumed'
import { getTtshTower, photoAddress, type PlanTower, type SameTower, type StoredRecord } from './requests'

/** Whether this tower is the main one. The `mainFlag` of another circuit speaks of this tower, not of the other. */
const isMainTo = ({ mainFlag }: SameTower) => String(mainFlag) === '1'
const role = (isMain: boolean) => (isMain ? '(主)' : '(辅)')

/** A supervision record that has been submitted. */
export function jsjdDayPatrolDetailsCtrl({ item }: { item: PlanTower }) {
  const record = shallowRef<StoredRecord>()
  const others = shallowRef<SameTower[]>([])
  const state = loadOnce(async () => {
    const url = '/jsjdPlanDay/findJsjdDayEndPatrolDetail'
    const t = await unrefused<StoredRecord>({ method: 'get', url, params: { id: item.patrolRecordId } })
    if (!t) return false
    record.value = t
    // awaited, because the other circuits stand above the photos: coming later, they would push the photos down
    others.value = await getTtshTower(t).catch(() => [])
  })

  const facts = computed(() => {
    const {
      towerName = item.towerName,
      detectionTime,
      currentPosition,
      detectionResult,
      instructions,
    } = record.value ?? {}
    const last = others.value.at(-1)
    const result = detectionResults.find(({ value }) => value === String(detectionResult))?.label
    return [
      ['杆塔', `${towerName ?? ''}${last ? role(isMainTo(last)) : ''}`],
      ['同塔杆塔', others.value.map(other => other.towerName + role(!isMainTo(other))).join('、')],
      ['检测项目', item.projectName],
      ['检测时间', detectionTime],
      ['检测位置', currentPosition],
      ['检测结果', result ?? detectionResult, resultTone(result)],
      ['检测说明', instructions],
    ] as const
  })
  const values = computed(() =>
    asList(record.value?.parametRecordList).map(
      ({ parameterName, parameterValueStr, parameterValue }) =>
        [parameterName, parameterValueStr || parameterValue] as const,
    ),
  )
  const pictures = computed(() =>
    asList(record.value?.patrolFileList).map(({ filePath }) => ({ filepath: photoAddress(filePath) })),
  )
  return { state, facts, values, pictures }
}

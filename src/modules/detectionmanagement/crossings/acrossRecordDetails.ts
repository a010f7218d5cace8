import { computed, shallowRef } from 'vue'
import { asList } from '@/core/locals'
import { loadOnce, unrefused } from '@/kit/load'
import { readings, standardFor } from './readings'
import { checkDetails, type CrossingCheck } from './requests'

const withUnit = (value: unknown, unit: string) => ((value ?? '') === '' ? undefined : `${value} ${unit}`)
const factsOf = (check: CrossingCheck): [string, string | undefined][] => [
  ['交跨点', check.acrossPointName],
  ['线路', check.lineName],
  ['杆塔号', check.towerNo],
  ['跨越类别', check.acrossTypeName],
  ['标准参数', check.acrossName],
  ...readings.map((reading): [string, string | undefined] => {
    const measured = withUnit(check[reading.key], reading.unit)
    const standard = standardFor(reading, check)
    return [reading.label, standard ? `${measured ?? '未测'}（${standard}）` : measured]
  }),
  ['备注', check.remarks],
  ['排查人', check.checkUserName],
  ['班组', check.deptName],
  ['排查时间', check.checkDate],
]

/** One check of a crossing point, with its photos. */
export function acrossRecordDetailsCtrl({ item }: { item: string }) {
  const check = shallowRef<CrossingCheck>()
  const state = loadOnce(async () => {
    check.value = await unrefused<CrossingCheck>(checkDetails(item))
    return !!check.value
  })
  return {
    state,
    facts: computed(() => (check.value ? factsOf(check.value) : [])),
    pictures: computed(() => asList(check.value?.files).map(file => ({ filepath: file.filePath }))),
  }
}

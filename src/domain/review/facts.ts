import { type DangerRecord, kindName, type Level } from '@/domain/danger/dangerRecord'
import { gradeNamed } from '@/domain/danger/grades'
import { reportedFields } from '@/domain/danger/reportedFields'
import { type Field, shownText } from '@/kit/form'
import type { Fact } from '@/kit/record/Facts.vue'

const tower = (no: unknown) => no && `#${no}`

/** A tower that carries two circuits has a name in the other line too. */
export interface TwinTower {
  id?: string
  towerNo?: string
  basCSection?: { basCLine?: { lineName?: string } }
}

/** Where the problem is, and who looks after it. */
export const towerFacts = (record: DangerRecord, twin?: TwinTower) =>
  [
    ['线路名称', record.lineName],
    ['杆塔号', tower(record.towerNo)],
    ['同塔双回线路名称', twin?.basCSection?.basCLine?.lineName],
    ['同塔双回杆塔号', tower(twin?.towerNo)],
    ['设备主人', record.ownerNames],
    ['上报班组', record.unitName],
    ['运维班组', record.officeName],
  ] as const

/** What was reported. Older and newer servers have different names for the levels of the classification. */
export function reportFacts(record: DangerRecord, category?: string): readonly Fact[] {
  const name = (part: Level) => record[`${part}Str`] || record[`${part}str`]
  return [
    ['输电设施', name('sdss')],
    ['设备类型', name('sblx')],
    ['设备部件', [name('sdsb'), name('sbbj')].filter(Boolean).join('_')],
    ['风险类型', name('fxlx')],
    ['风险表象：', name('fxbx')],
    [`${kindName(record.dangerRecordType)}类别`, category],
    ...reportedFields.map((field: Field<DangerRecord>): Fact => {
      const text = shownText(field, record)
      return [field.label, text && field.type === 'tel' ? { phone: text } : text]
    }),
    ['上报等级', gradeNamed(record.dangerScaleStr)],
    ['核查等级', gradeNamed(record.dangerRangeStr)],
    ['发现人', record.empName],
    ['发现时间', record.recordStartTimeStr],
    ['发现位置：', record.recordPosition],
  ]
}

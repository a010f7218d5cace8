import { goto } from '@/core/screens'
import { kindOf } from '@/domain/detection/kinds'
import { publishPeriod, type Range } from '@/domain/statistics/period'
import type { TaskListParams } from './detectRwTjList'
import type { RateRow } from './requests'

/** Whose rate a row shows. */
export type Subject = 'station' | 'item' | 'line'

export const nameOf = (row: RateRow, subject: Subject) =>
  ({ station: row.deptName, item: row.kpiName ?? kindOf(row.kpiId)?.name, line: row.lineName })[subject]

/** The conditions that list the tasks of a row. Nothing for a row without an id: the list would have all tasks. */
export function presetOf(row: RateRow, subject: Subject): TaskListParams | undefined {
  const presetName = nameOf(row, subject)
  if (subject === 'station' && row.deptId) return { rwTjDeptId: row.deptId, presetName }
  if (subject === 'item' && row.kpiId) return { rwTjKpiId: row.kpiId, presetName }
  if (subject === 'line' && row.lineId) return { rwTjLineId: row.lineId, presetName }
}

export function gotoRwTjDetail(range: Range, preset: TaskListParams) {
  publishPeriod(range)
  goto('detectRwTjList', preset)
}

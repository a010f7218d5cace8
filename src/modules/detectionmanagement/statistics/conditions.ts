import { thisYear, periodConditions } from '@/domain/statistics/period'
import { stationItems } from '@/domain/pick/staff'
import { userLines } from '@/domain/pick/userLines'
import type { Condition } from '@/kit/filter/listFilter'
import { onlyLatest } from './assumed'

export const grade: Condition = { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE' }

/** The conditions for place and kind of detection. `stationKey` is what the request calls the station. */
export const scopeConditions = (stationKey: 'deptId' | 'officeId'): Condition[] => [
  { ...grade, empties: ['lineId', 'lineIdLabel'] },
  { key: 'lineId', label: '线路', offers: form => userLines(form.voltageGrade) },
  { key: stationKey, label: '运检站', offers: stationItems },
  { key: 'kpiId', label: '检测项目', dict: 'JCGL_PERIOD' },
]

export const detectDates = ['beginDetectDate', 'endDetectDate'] as const
export const yearIn = ([beginKey, endKey]: readonly string[]) => ({
  [beginKey]: thisYear().begin,
  [endKey]: thisYear().end,
})
/** The conditions for the results of detections. */
export const resultConditions = ([beginKey, endKey]: readonly string[]): Condition[] => [
  ...scopeConditions('officeId'),
  ...periodConditions(beginKey, endKey),
  { key: 'isNew', label: '记录范围', items: onlyLatest },
]

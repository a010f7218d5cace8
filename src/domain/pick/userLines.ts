import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import type { Condition } from '@/kit/filter/listFilter'
import { pickMany } from '@/kit/pick/pickRows'
import { askLines } from './lineTower'

/** The lines that the user has statistics of: those of one voltage grade, or all. */
export function userLines(voltageGrade: string, timeout?: number) {
  const params = { voltageGrade, userId: context.user.id }
  return askLines({ method: 'get', url: '/olvuDetectionJcky/getAllLine', params, timeout })
}

/** The search condition for any number of these lines. The filter's `voltageGrade` narrows the choice. */
export const severalLines = (timeout?: number): Condition => ({
  key: 'lineIds',
  labelKey: 'lineNames',
  label: '线路',
  async choose({ voltageGrade, lineIds }) {
    const rows = await loading(() => userLines(voltageGrade, timeout))
    if (!rows) return
    const chosen = await pickMany({
      title: '线路选择',
      rows,
      label: line => line.label,
      chosen: rows.filter(line => lineIds.split(',').includes(line.value)),
      // no line chosen stands for all of them
      mayBeNone: true,
      untickAll: '取消选择',
    })
    if (!chosen) return
    return { lineIds: chosen.map(line => line.value).join(','), lineNames: chosen.map(line => line.label).join('、') }
  },
})

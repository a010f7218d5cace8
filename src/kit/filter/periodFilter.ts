import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { type Condition, type ListFilter, listFilter } from './listFilter'

declare module '@/core/context' {
  interface Context {
    /** The period ("yyyy-MM-dd") that several lists have in common: chosen in one, it is that of the next. */
    firstDateStr?: string
    endDateStr?: string
  }
}

const days = { min: '2016-02-01', max: '2038-11-30' }

/** The conditions of a list that shows a period; until one is chosen anywhere, it is today. */
export function periodFilter(more: readonly Condition[]): ListFilter {
  const today = getNowDate()
  if (!context.firstDateStr) Object.assign(context, { firstDateStr: today, endDateStr: today })
  const { firstDateStr = today, endDateStr = today } = context
  const filter = listFilter(
    [
      { key: 'firstDateStr', label: '开始日期', date: days, cleared: today },
      { key: 'endDateStr', label: '结束日期', date: days, cleared: today },
      ...more,
    ],
    {
      start: { firstDateStr, endDateStr },
      search() {
        const { firstDateStr, endDateStr } = filter.form
        Object.assign(context, { firstDateStr, endDateStr })
      },
    },
  )
  return filter
}

import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { onNewDay } from '@/core/renewal'
import { type Condition, type ListFilter, listFilter } from './listFilter'
import { since } from '@/kit/dates/pickDate'

declare module '@/core/context' {
  interface Context {
    /** The period ("yyyy-MM-dd") that several lists have in common: chosen in one, it is that of the next. */
    firstDateStr?: string
    endDateStr?: string
  }
}

const days = since(2016)

/** The last day as the lists remember it. Today is not remembered: tomorrow they are to end a day later. */
export const rememberedEnd = (day: string) => (day === getNowDate() ? undefined : day)

interface PeriodOptions {
  /** The first day until the user chooses one in any of the lists, and after a reset. Without this it is today. */
  from?: (today: string) => string
  /** The first day with which the list opens, where it lies before the one after a reset. */
  opens?: (today: string) => string
  resetSearches?: boolean
}
/** The conditions of a list that shows a period; until one is chosen anywhere, it ends today. */
export function periodFilter(
  more: readonly Condition[],
  { from = today => today, opens = from, resetSearches }: PeriodOptions = {},
) {
  let today = getNowDate()
  // before `listFilter` is called: its own `onNewDay` runs after this one, and reads `today`
  onNewDay(() => (today = getNowDate()))
  const { firstDateStr = opens(today), endDateStr = today } = context
  const filter: ListFilter = listFilter(
    [
      {
        key: 'firstDateStr',
        label: '开始日期',
        date: days,
        cleared: () => from(today),
        goesOnTo: () => opens(today),
      },
      { key: 'endDateStr', label: '结束日期', date: days, cleared: () => today },
      ...more,
    ],
    {
      resetSearches,
      start: { firstDateStr, endDateStr },
      search() {
        const { firstDateStr, endDateStr } = filter.form
        // a first day that nobody has chosen is not remembered, because other lists have a different one; nor is today,
        // because tomorrow the lists would still begin on it
        const isUsual = [from(today), opens(today)].includes(firstDateStr)
        const isDefault = firstDateStr === today || (isUsual && !context.firstDateStr)
        context.firstDateStr = isDefault ? undefined : firstDateStr
        context.endDateStr = rememberedEnd(endDateStr)
      },
    },
  )
  return filter
}

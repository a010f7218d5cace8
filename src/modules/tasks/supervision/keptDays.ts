import { context } from '@/core/context'
import { dayRange } from '@/kit/dates/dayRange'

type Of = 'queryTower' | 'opjilu'
declare module '@/core/context' {
  /** The days of the tower query and of the completed records, which their next opening finds again. */
  interface Context extends Partial<Record<`${'first' | 'end'}DateStr_${Of}`, string>> {}
}

/** This month so far, until other days have been chosen. */
export function keptDays(of: Of) {
  const [first, end] = [`firstDateStr_${of}`, `endDateStr_${of}`] as const
  const range = dayRange({ since: 'month' })
  Object.assign(range, { from: context[first] ?? range.from, to: context[end] ?? range.to })
  range.onChoice(() => Object.assign(context, { [first]: range.from, [end]: range.to }))
  return range
}

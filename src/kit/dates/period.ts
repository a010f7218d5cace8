import type { DayRange } from './dayRange'
import type { MonthStrip } from './monthStrip'
import type { WeekStrip } from './weekStrip'

/**
 * The days that a screen is about, however they are chosen. In the table of a list or a report `period: weekStrip()` is
 * enough: each choice loads it anew. Elsewhere:
 *
 *     const period = dayRange({ since: 'month', changed: load }) // period.from, period.to
 *     const period = monthStrip(load) // period.yearMonth
 *     const period = weekStrip({ changed: load }) // period.day
 *     <PeriodBar :period />
 */
export type Period = WeekStrip | MonthStrip | DayRange

/** What is chosen, in the user's words. */
export function periodText(period: Period) {
  if (period.kind === 'week') return period.day
  if (period.kind === 'month') return `${period.year}年${period.month}月`
  return period.from === period.to ? period.from : `${period.from} 至 ${period.to}`
}

import type { DayRange } from './dayRange'
import type { MonthStrip } from './monthStrip'
import type { WeekStrip } from './weekStrip'

/** The days that a screen is about, however they are chosen; `PeriodBar.vue` draws any of them. */
export type Period = WeekStrip | MonthStrip | DayRange

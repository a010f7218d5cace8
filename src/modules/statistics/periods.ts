import { dayRange, type RangeOptions } from '@/kit/dates/dayRange'
import { type MonthOptions, type MonthStrip, monthStrip } from '@/kit/dates/monthStrip'

/** The month strip as all statistics have it. */
export const statisticsMonths = (more?: MonthOptions) =>
  monthStrip(undefined, { remembersHalf: true, again: true, ...more })
/** The month below the title of a chart: "2024-5月", and after a tap "2024-05月". */
export const monthSubtitle = (strip: MonthStrip) => `${strip.tapped ? strip.yearMonth : strip.time}月`

/** The range of days as all statistics have it: this month so far, unless they say otherwise. */
export const statisticsDays = (more?: RangeOptions) =>
  dayRange({ since: 'month', independent: true, within: ['2016-02-01', '2038-11-30'], ...more })
/** Days that two reports refuse when the user picks them. */
export const barredDays = ['2016-03-16', '2016-08-16']

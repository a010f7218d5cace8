import { reactive } from 'vue'
import { daysFrom, formatDay, getNowDate } from '@/core/dates'
import { showToastTop } from '@/core/feedback'
import { choices } from './choices'
import { pickDate } from './pickDate'

type End = 'from' | 'to'
export interface RangeOptions {
  /** What it opens with: today, this month or this year until today, or Monday to Friday. */
  since?: 'today' | 'month' | 'year' | 'workweek'
  /** The first day may lie after the last, and each picker opens on today until it was used. */
  independent?: boolean
  /** A first day makes a range of that one day. */
  startSetsBoth?: boolean
  /** The first and the last day that can be picked. */
  within?: readonly [string, string?]
  /** Days that an end cannot be. */
  refuses?: Partial<Record<End, readonly string[]>>
  /** Runs after each choice. */
  changed?: () => unknown
}
/** The days that a range opens with. */
function openingDays(since: NonNullable<RangeOptions['since']>) {
  const today = getNowDate()
  // on a Sunday this is the week to come
  const weekday = (day: number) => formatDay(daysFrom(new Date(), day - new Date().getDay()))
  return {
    from: { today, month: `${today.slice(0, 7)}-01`, year: `${today.slice(0, 4)}-01-01`, workweek: weekday(1) }[since],
    to: since === 'workweek' ? weekday(5) : today,
  }
}
/** From one day to another, both "yyyy-MM-dd" and both in sight; `DayRange.vue` draws them. */
export function dayRange({
  since = 'today',
  independent,
  startSetsBoth,
  within = ['2012-09-01'],
  refuses,
  changed,
}: RangeOptions = {}) {
  let opening = openingDays(since)
  const picked: Partial<Record<End, string>> = {}
  /** The user has chosen the last day, be it as the only day of the range. */
  let hasChosenEnd = false
  const { onChoice, tell } = choices(changed, lastToday => {
    const { from, to } = opening
    opening = openingDays(since)
    if (hasChosenEnd) return false
    const lastEnd = range.to
    if (!picked.from && range.from === from && range.to === to) Object.assign(range, opening)
    // a range from a day of the user's own until today
    else if (range.to === lastToday) range.to = getNowDate()
    return range.to !== lastEnd
  })
  const range = reactive({
    kind: 'range' as const,
    onChoice,
    ...opening,
    async pick(end: End) {
      const day = await pickDate({
        title: end === 'from' ? '开始日期' : '结束日期',
        value: independent ? (picked[end] ?? getNowDate()) : range[end],
        min: within[0],
        max: within[1],
      })
      if (!day) return
      if (refuses?.[end]?.includes(day)) return showToastTop('该日期不可选择')
      picked[end] = day
      range[end] = day
      if (startSetsBoth && end === 'from') range.to = day
      // an end that passes the other takes it along: no request asks for days that run backwards
      if (!independent && range.from > range.to) Object.assign(range, { from: day, to: day })
      hasChosenEnd ||= end === 'to' || range.to === day
      await tell()
    },
  })
  return range
}
export type DayRange = ReturnType<typeof dayRange>

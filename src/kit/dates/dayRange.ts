import { reactive } from 'vue'
import { daysFrom, formatDay, getNowDate } from '@/core/dates'
import { showToastTop } from '@/core/feedback'
import { type AsNoted, choices } from './choices'
import { pickDate } from './pickDate'

type Side = 'from' | 'to'
export interface RangeOptions {
  /** What it opens with: today, this month or this year until today, or Monday to Friday. */
  since?: 'today' | 'month' | 'year' | 'workweek'
  /** The first day may lie after the last, and each picker opens on today until it was used. */
  independent?: boolean
  /** Picking the first day also sets the last day to it. */
  startSetsBoth?: boolean
  /** The first and the last day that can be picked. */
  within?: readonly [string, string?]
  /** Days that cannot be picked as the first, or as the last. */
  refuses?: Partial<Record<Side, readonly string[]>>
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
  const picked: Partial<Record<Side, string>> = {}
  /** The user has fixed the last day, also by picking a first day equal to it: midnight no longer moves it. */
  let hasChosenLastDay = false
  /** Takes the range on to the new day after midnight; returns whether that has changed it. */
  function goOn(previousToday: string) {
    const { from, to } = opening
    opening = openingDays(since)
    if (hasChosenLastDay) return false
    const previousTo = range.to
    // untouched, by the user and by the screen
    if (!picked.from && range.from === from && range.to === to) Object.assign(range, opening)
    // a range from a day of the user's own until today
    else if (range.to === previousToday) range.to = getNowDate()
    return range.to !== previousTo
  }
  const { onChoice, tell, noteDays } = choices(changed, goOn)
  const range = reactive({
    kind: 'range' as const,
    onChoice,
    noted: (): AsNoted => noteDays(range, 'from', 'to'),
    ...opening,
    async pick(side: Side) {
      const day = await pickDate({
        title: side === 'from' ? '开始日期' : '结束日期',
        value: independent ? (picked[side] ?? getNowDate()) : range[side],
        min: within[0],
        max: within[1],
      })
      if (!day) return
      if (refuses?.[side]?.includes(day)) return showToastTop('该日期不可选择')
      picked[side] = day
      range[side] = day
      if (startSetsBoth && side === 'from') range.to = day
      // a day that passes the other takes it along: no request asks for days that run backwards
      if (!independent && range.from > range.to) Object.assign(range, { from: day, to: day })
      hasChosenLastDay ||= side === 'to' || range.to === day
      await tell()
    },
  })
  return range
}
export type DayRange = ReturnType<typeof dayRange>

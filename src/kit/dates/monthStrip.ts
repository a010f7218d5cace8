import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { type AsNoted, choices } from './choices'

declare module '@/core/context' {
  interface Context {
    /** The month on which the next strip opens: today's, when they are not set, or were set on another day. */
    time_year?: number
    time_month?: number
    time_set_on?: string
  }
}

function thisMonth() {
  const now = new Date()
  return { year: now.getFullYear(), month: now.getMonth() + 1 }
}
const remember = (time_year: number, time_month: number) =>
  Object.assign(context, { time_year, time_month, time_set_on: getNowDate() })
function monthToOpen() {
  const { time_year: year, time_month: month, time_set_on: day = getNowDate() } = context
  return day === getNowDate() && year && month ? { year, month } : thisMonth()
}
/** Six months back or forward: the strip shows the other half of a year, with the same cell selected. */
export function turned(year: number, month: number, halves: 1 | -1) {
  const months = year * 12 + month - 1 + halves * 6
  return { year: Math.floor(months / 12), month: (months % 12) + 1 }
}

export interface MonthOptions {
  /** After a turn the next strip opens on the half-year's last month, June or December, not on the selected one. */
  remembersHalf?: boolean
  /** A turn forward from March selects July, which is next to the half-year that was left, and not September. */
  turnsToEdge?: boolean
  /** A tap on the selected month is a choice too. */
  again?: boolean
  /** The next strip opens on a month that was tapped, too. */
  remembersTap?: boolean
}
/**
 * Six months to choose from, half a year at a time; `MonthStrip.vue` draws them. `changed` runs after each choice. All
 * strips of the client open on the month that was last turned to.
 */
export function monthStrip(
  changed?: () => unknown,
  { remembersHalf, turnsToEdge, again, remembersTap }: MonthOptions = {},
) {
  const { onChoice, tell, noteDays } = choices(changed, lastToday => {
    const now = thisMonth()
    const followsToday = !strip.tapped && lastToday.startsWith(strip.yearMonth)
    if (!followsToday || now.month === strip.month) return false
    Object.assign(strip, now)
    return true
  })
  const turn = (halves: 1 | -1) => {
    Object.assign(strip, turned(strip.year, strip.month, halves), { tapped: false })
    if (turnsToEdge) strip.month = strip.months[halves > 0 ? 0 : 5]
    remember(strip.year, remembersHalf ? strip.months[5] : strip.month)
    return tell('turn')
  }
  const strip = reactive({
    kind: 'month' as const,
    onChoice,
    noted: (): AsNoted => noteDays(strip, 'year', 'month', 'tapped'),
    ...monthToOpen(),
    /** The month was selected by a tap, not by the opening or a turn. */
    tapped: false,
    /** The selected month as requests carry it, without a leading zero: "2019-9". */
    get time(): string {
      return `${strip.year}-${strip.month}`
    },
    /** The selected month with a leading zero: "2019-09". */
    get yearMonth(): string {
      return `${strip.year}-${String(strip.month).padStart(2, '0')}`
    },
    get months(): number[] {
      const first = strip.month > 6 ? 7 : 1
      return Array.from({ length: 6 }, (_, index) => first + index)
    },
    choose(month: number) {
      if (month === strip.month && !again) return
      Object.assign(strip, { month, tapped: true })
      if (remembersTap) remember(strip.year, month)
      return tell()
    },
    /** To the earlier half-year, as a swipe to the right does, or the arrow on the left. */
    TurnRight: () => turn(-1),
    /** To the later half-year. */
    TurnLeft: () => turn(1),
  })
  return strip
}
export type MonthStrip = ReturnType<typeof monthStrip>

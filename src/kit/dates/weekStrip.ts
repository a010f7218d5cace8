import { reactive } from 'vue'
import { daysFrom, formatDay, getNowDate } from '@/core/dates'
import { type AsNoted, choices } from './choices'

interface Options {
  /** Whether the strip opens with today at its beginning or at its end. */
  today?: 'first' | 'last'
  /** The days read "03-01", not "3-1". */
  padded?: boolean
  /** Stands below the days. */
  note?: string
  /** Days to come cannot hold anything yet, and are pale. */
  past?: boolean
  /** Runs after each turn and each tap, also one on the chosen day. */
  changed?: () => unknown
}
/** Seven days to choose from, a week at a time; a turn keeps the chosen weekday. `WeekStrip.vue` draws them. */
export function weekStrip({ today = 'first', padded = false, past, note, changed }: Options = {}) {
  const cell = today === 'first' ? 0 : 6
  const at = reactive({ first: daysFrom(new Date(), -cell), cell })
  const day = () => formatDay(daysFrom(at.first, at.cell))
  const { onChoice, tell, noteDays } = choices(changed, lastToday => {
    if (day() !== lastToday) return false
    at.first = daysFrom(new Date(), -at.cell)
    return true
  })
  function choose(cell: number) {
    at.cell = cell
    return tell('tap')
  }
  function turn(days: 7 | -7) {
    at.first = daysFrom(at.first, days)
    return tell('turn')
  }
  return {
    kind: 'week' as const,
    note,
    onChoice,
    noted: (): AsNoted => noteDays(at, 'first', 'cell'),
    label: (day: Date) => (padded ? formatDay(day).slice(5) : `${day.getMonth() + 1}-${day.getDate()}`),
    get days() {
      return Array.from({ length: 7 }, (_, index) => daysFrom(at.first, index))
    },
    /** Nothing can be found on that day. */
    holdsNothing: (day: Date) => !!past && formatDay(day) > getNowDate(),
    get cell() {
      return at.cell
    },
    /** The chosen day as "yyyy-MM-dd". */
    get day() {
      return day()
    },
    choose,
    /** To the week before, as a swipe to the right does. */
    TurnRight: () => turn(-7),
    TurnLeft: () => turn(7),
  }
}
export type WeekStrip = ReturnType<typeof weekStrip>

import { onLogout } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { dayRange } from '@/kit/dates/dayRange'

/** The days that were last chosen in the tower query and in the patrol records. Both open with them again. */
const lastDays = new Map<string, { from: string; to?: string }>()
onLogout(() => lastDays.clear())

/** The range of days of one of the two screens. At first it is this month until today. */
export function keptDays(screen: 'queryTower' | 'opjilu') {
  const range = dayRange({ since: 'month' })
  Object.assign(range, lastDays.get(screen))
  range.onChoice(how => {
    if (how === 'newDay') return
    const { from, to } = range
    // a range until today is kept without its last day: when it is opened again tomorrow, it ends tomorrow
    lastDays.set(screen, to === getNowDate() ? { from } : { from, to })
  })
  return range
}

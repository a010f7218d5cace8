import { onLogout } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { dayRange } from './dayRange'

/** The days that were last chosen, by the screen that opens with them again. */
const lastDays = new Map<string, { from: string; to?: string }>()
onLogout(() => lastDays.clear())

/** Lets the range open with the days that the user has last chosen on this screen. At first it is as it was made. */
export function keptDays(screen: string, range = dayRange({ since: 'month' })) {
  Object.assign(range, lastDays.get(screen))
  range.onChoice(how => {
    if (how === 'newDay') return
    const { from, to } = range
    // a range until today is kept without its last day: when it is opened again tomorrow, it ends tomorrow
    lastDays.set(screen, to === getNowDate() ? { from } : { from, to })
  })
  return range
}

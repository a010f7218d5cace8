import { onLogout } from '@/core/context'
import { dayRange } from '@/kit/dates/dayRange'

/** The days for which the tower query and the patrol records were last looked at: their next opening finds them again. */
const lastDays = new Map<string, { from: string; to: string }>()
onLogout(() => lastDays.clear())

/** This month so far, until other days have been chosen. */
export function keptDays(screen: 'queryTower' | 'opjilu') {
  const range = dayRange({ since: 'month' })
  Object.assign(range, lastDays.get(screen))
  range.onChoice(() => lastDays.set(screen, { from: range.from, to: range.to }))
  return range
}

import { getNowDate } from '@/core/dates'
import { onNewDay } from '@/core/screens'

/** How the days were chosen: by a tap, by a turn of the strip, or by a new day, to which the period has moved on. */
export type How = 'tap' | 'turn' | 'newDay'
type Listener = (how: How) => unknown

/**
 * Tells each choice of days to the screen that made the strip, and to the list that was given it. `goOn` runs when the
 * user comes back on a new day. If the period still stands on `lastToday`, it moves it to today and returns true.
 */
export function choices(changed: (() => unknown) | undefined, goOn: (lastToday: string) => boolean) {
  const listeners: Listener[] = changed ? [() => changed()] : []
  const tell = (how: How = 'tap') => Promise.all(listeners.map(listener => listener(how)))
  let today = getNowDate()
  onNewDay(() => {
    const lastToday = today
    today = getNowDate()
    if (goOn(lastToday)) void tell('newDay')
  })
  return { onChoice: (listener: Listener) => void listeners.push(listener), tell }
}

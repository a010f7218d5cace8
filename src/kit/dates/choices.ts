import { getNowDate } from '@/core/dates'
import { onNewDay } from '@/core/renewal'

/** How the days were chosen: by a tap, by a turn of the strip, or by a new day, to which the period has moved on. */
export type How = 'tap' | 'turn' | 'newDay'
type Listener = (how: How) => unknown

/**
 * Tells each choice of days to the screen that made the strip, and to the list that was given it. `goOn` runs when the
 * user comes back on a new day. If the period still stands on `lastToday`, it moves it to today and returns true.
 */
export function choices(changed: (() => unknown) | undefined, goOn: (lastToday: string) => boolean) {
  const listeners: Listener[] = changed ? [() => changed()] : []
  let chosen = 0
  function tell(how: How = 'tap') {
    if (how !== 'newDay') chosen++
    return Promise.all(listeners.map(listener => listener(how)))
  }
  let today = getNowDate()
  onNewDay(() => {
    const lastToday = today
    today = getNowDate()
    if (goOn(lastToday)) return tell('newDay')
  })
  return {
    onChoice: (listener: Listener) => void listeners.push(listener),
    tell,
    /** For a period: notes the `members` that say which days are chosen now. See `AsNoted`. */
    noteDays<T extends object>(period: T, ...members: (keyof T)[]): AsNoted {
      const chosenBefore = chosen
      let asNoted = noted(period, ...members)
      return work => {
        // the user has chosen no others: only a new day can have moved them on
        if (chosen === chosenBefore) asNoted = noted(period, ...members)
        return asNoted(work)
      }
    },
  }
}

/** Runs `work` as if what was noted were still chosen. `work` has to read it before it waits for anything. */
export type AsNoted = <T>(work: () => T) => T
/** Notes what these members of a choice hold now. */
export function noted<T extends object>(choice: T, ...members: (keyof T)[]): AsNoted {
  const read = () => Object.fromEntries(members.map(member => [member, choice[member]]))
  const then = read()
  return work => {
    const now = read()
    Object.assign(choice, then)
    try {
      return work()
    } finally {
      Object.assign(choice, now)
    }
  }
}

import { onScopeDispose } from 'vue'
import { type DangerRecord, stepOf } from './dangerRecord'

/** Tells the screens that lie below the current one what was done about a danger record or at a tower, by its id. */
function recordEvent<About = string>() {
  const listeners = new Set<(about: About) => unknown>()
  return {
    on(listener: (about: About) => unknown) {
      listeners.add(listener)
      onScopeDispose(() => listeners.delete(listener))
    },
    tell: (about: About) => listeners.forEach(listener => listener(about)),
  }
}

/** A step of this record has been saved: it leaves the to-do lists, without a request. */
export const decided = recordEvent()
/** A problem has been reported at this tower: whoever shows the tower's dangers asks for them again. */
export const reported = recordEvent()
/** A review shows this record, as the server has it now. */
export const reviewed = recordEvent<DangerRecord>()
/** The user has corrected the description of the record with this id. */
export const corrected = recordEvent()
/**
 * Runs when a review finds one of the listed records at another step, as a colleague has decided it meanwhile, and when
 * the description of one has been corrected.
 */
export function onMovedOn(rows: () => readonly DangerRecord[], outdated: () => unknown) {
  corrected.on(id => rows().some(row => row.id === id) && outdated())
  reviewed.on(record => {
    const listed = rows().find(({ id }) => id === record.id)
    const [before, now] = [listed && stepOf(listed), stepOf(record)]
    if (before && now && before !== now) outdated()
  })
}

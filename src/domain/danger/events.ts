import { onScopeDispose } from 'vue'

/** Tells the screens that lie below the current one what was done about a danger record or at a tower, by its id. */
function recordEvent() {
  const listeners = new Set<(id: string) => unknown>()
  return {
    on(listener: (id: string) => unknown) {
      listeners.add(listener)
      onScopeDispose(() => listeners.delete(listener))
    },
    tell: (id: string) => listeners.forEach(listener => listener(id)),
  }
}

/** A step of this record has been saved: it leaves the to-do lists, without a request. */
export const decided = recordEvent()
/** A problem has been reported at this tower: whoever shows the tower's dangers asks for them again. */
export const reported = recordEvent()

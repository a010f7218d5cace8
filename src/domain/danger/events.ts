import { onScopeDispose } from 'vue'

/** Something that becomes of a danger record, for the screens that lie below the one on which it happens. */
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

/** A step of this record has been saved: it leaves the lists of what waits, without their asking the server again. */
export const decided = recordEvent()
/** A problem has been reported at this tower: whoever shows the tower's dangers asks for them again. */
export const reported = recordEvent()

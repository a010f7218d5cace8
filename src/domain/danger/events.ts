import { onScopeDispose } from 'vue'

const listeners = new Set<(id: string) => unknown>()
/**
 * A step of the danger record with this id has been saved. The screens below the current one are told: it leaves the to-do
 * lists at once, before they have renewed themselves.
 */
export const decided = {
  on(listener: (id: string) => unknown) {
    listeners.add(listener)
    onScopeDispose(() => listeners.delete(listener))
  },
  tell: (id: string) => listeners.forEach(listener => listener(id)),
}

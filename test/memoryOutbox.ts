import type { Outgoing } from '@/core/outbox'
import type { OutboxStore } from '@/core/outboxStore'

/** The outbox's store on a phone with one page; what several pages do to each other, the browser tests show. */
export function memoryOutbox(): OutboxStore {
  const entries = new Map<string, Outgoing>()
  return {
    read: async () => structuredClone([...entries.values()]),
    write: async changes => changes.forEach((entry, id) => (entry ? entries.set(id, entry) : entries.delete(id))),
    turn: async () => () => {},
    tell() {},
    listen() {},
  }
}

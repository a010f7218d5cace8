import { browserStore } from './browserStore'
import { hold, lateWrites, type LateWrite, writtenAtStart } from './locals'

/**
 * The browser writes its small store down some seconds late, in a busy hour a minute. A phone that ends the client behind
 * its camera would lose what was typed last, and bring back what had been sent. So each write is copied here at once, and
 * the next start puts back what the small store lacks.
 */
const transact = browserStore('locals', 'writes', 'key', 'relaxed')
/** By then the browser has written everything down. */
const longAgo = 10 * 60_000

export async function restoreWrites() {
  const stored = await transact('readonly', writes => writes.getAll() as IDBRequest<LateWrite[]>)
  const copies = stored.result.sort((one, other) => one.at - other.at)
  const lost = copies.filter(({ key, at }) => at > writtenAtStart && !lateWrites.all.has(key))
  // set before they are put back, which fails where the phone is too full for all of them
  lateWrites.tell = copy
  for (const { key, text, at } of lost) {
    hold(key, text)
    lateWrites.stamp(at)
  }
  const old = copies.filter(({ at }) => at <= writtenAtStart && at < Date.now() - longAgo)
  await transact('readwrite', writes => old.forEach(({ key }) => writes.delete(key)))
  copy()
}

let copying = false
/** One run at a time: what is written meanwhile goes together in the next transaction. */
async function copy() {
  if (copying) return
  copying = true
  try {
    while (lateWrites.all.size) {
      const changed = [...lateWrites.all.values()]
      lateWrites.all.clear()
      await transact('readwrite', writes => changed.forEach(write => writes.put(write)))
    }
  } catch (failure) {
    console.warn('not copied', failure)
  } finally {
    copying = false
  }
}

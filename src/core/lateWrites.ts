import { browserStore } from './browserStore'
import { lateWrites, type LateWrite, putWithoutCopy, writtenAtStart } from './locals'

/**
 * The browser writes localStorage down some seconds late, and up to a minute when there is much to write. Where the phone
 * ends the client while its camera is open, what was typed last would be lost, and a draft that has been sent would come
 * back. So each write is copied here at once, and the next start puts back what localStorage lacks.
 */
const transact = browserStore('locals', 'writes', 'key', 'relaxed')
/** After so many milliseconds the browser has surely written a change down, and its copy can go. */
const longAgo = 10 * 60_000

/** Once at each start: puts back the writes that the browser has lost. From then on each new one is copied at once. */
export async function restoreWrites() {
  const stored = await transact('readonly', writes => writes.getAll() as IDBRequest<LateWrite[]>)
  const copies = stored.result.sort((copy, next) => copy.at - next.at)
  // if this start has written to a key already, the key holds something newer than its copy
  const lost = copies.filter(({ key, at }) => at > writtenAtStart && !lateWrites.toCopy.has(key))
  // set first: on a full phone the loop below throws, and new writes have to be copied all the same
  lateWrites.copy = copyWrites
  for (const { key, text, at } of lost) {
    putWithoutCopy(key, text)
    lateWrites.stamp(at)
  }
  const old = copies.filter(({ at }) => at <= writtenAtStart && at < Date.now() - longAgo)
  await transact('readwrite', writes => old.forEach(({ key }) => writes.delete(key)))
  void copyWrites()
}

let copying = false
/** One run at a time: what is written meanwhile goes together in the next transaction. */
async function copyWrites() {
  if (copying) return
  copying = true
  try {
    while (lateWrites.toCopy.size) {
      const changed = [...lateWrites.toCopy.values()]
      lateWrites.toCopy.clear()
      await transact('readwrite', writes => changed.forEach(write => writes.put(write)))
    }
  } catch (failure) {
    console.warn('not copied', failure)
  } finally {
    copying = false
  }
}

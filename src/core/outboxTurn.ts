import { refresh, written } from './outboxEntries'
import { outboxStore } from './outboxStore'

/** One page sends at a time: this one has the turn for as long as any of its files is on its way. */
let turn: { held: Promise<() => void>; users: number } | undefined
export async function inTurn(work: () => Promise<void>, signal?: AbortSignal) {
  // the page that had the turn before may have sent what this one still knows as waiting
  const mine = (turn ??= { held: outboxStore.turn().then(async release => (await refresh(), release)), users: 0 })
  mine.users++
  try {
    await Promise.race([mine.held, aborted(signal)])
    await work()
  } finally {
    if (!--mine.users) {
      if (turn === mine) turn = undefined
      void mine.held.then(async release => (await written(), release()))
    }
  }
}
export const aborted = (signal?: AbortSignal) =>
  new Promise(resolve => (signal?.aborted ? resolve(true) : signal?.addEventListener('abort', resolve)))

/** A new start has no turn yet. */
export const forgetTurn = () => void (turn = undefined)

import { refresh, written } from './outboxEntries'
import { outboxStore } from './outboxStore'

/** This page's turn to send, while it has one: `held` answers what ends it. */
let turn: { held: Promise<() => void>; users: number } | undefined

/** One page of the client sends at a time; it keeps its turn for as long as any of its files is on its way. */
export async function inTurn(work: () => Promise<void>, signal?: AbortSignal) {
  turn ??= { held: takeTurn(), users: 0 }
  const mine = turn
  mine.users++
  try {
    await Promise.race([mine.held, aborted(signal)])
    await work()
  } finally {
    mine.users--
    if (!mine.users) {
      if (turn === mine) turn = undefined
      void endTurn(mine.held)
    }
  }
}
async function takeTurn() {
  const release = await outboxStore.turn()
  // the page that had the turn before may have sent what this one still knows as waiting
  await refresh()
  return release
}
async function endTurn(held: Promise<() => void>) {
  const release = await held
  await written()
  release()
}
export const aborted = (signal?: AbortSignal) =>
  new Promise(resolve => (signal?.aborted ? resolve(true) : signal?.addEventListener('abort', resolve)))

/** A new start has no turn yet. */
export function forgetTurn() {
  turn = undefined
}

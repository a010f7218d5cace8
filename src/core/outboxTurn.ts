import { refresh, writeOutbox } from './outboxEntries'
import { outboxStore } from './outboxStore'

/**
 * This page's turn to send. `held` settles when the turn has come, with the function that ends it; `runs` counts the
 * calls of `inTurn` that are still at work.
 */
let turn: { held: Promise<() => void>; runs: number } | undefined

/** One page of the client sends at a time; it keeps its turn for as long as any of its files is on its way. */
export async function inTurn(work: () => Promise<void>, signal?: AbortSignal) {
  turn ??= { held: takeTurn(), runs: 0 }
  const ownTurn = turn
  ownTurn.runs++
  try {
    await Promise.race([ownTurn.held, aborted(signal)])
    await work()
  } finally {
    ownTurn.runs--
    if (!ownTurn.runs) {
      if (turn === ownTurn) turn = undefined
      void endTurn(ownTurn.held)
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
  await writeOutbox()
  release()
}
export const aborted = (signal?: AbortSignal) =>
  new Promise(resolve => (signal?.aborted ? resolve(true) : signal?.addEventListener('abort', resolve)))

/** A new start has no turn yet. */
export function forgetTurn() {
  turn = undefined
}

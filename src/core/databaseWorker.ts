import type { Engine, Statement, Trouble, Value } from './database'

export type Ask = { id: number; database: string; ask: 'open' | 'runPiece' | 'rollBack' | 'all'; args: unknown[] }
export type Tell = { id: number; answer?: unknown; failure?: string; sql?: string }

/** Rows that are made and handed over at a time: few enough for the page to go on answering its user. */
const rowsInPiece = 2000
/** The statements of a transaction in pieces, so that a long one need not be handed over at once. */
function* piecesOf(statements: Statement[]) {
  let piece: Statement[] = []
  let count = 0
  for (const { sql, params, rows } of statements) {
    let rowsOfPiece: Value[][] = []
    piece.push({ sql, params, rows: rows && rowsOfPiece })
    for (const row of rows ?? []) {
      rowsOfPiece.push(row)
      count++
      if (count % rowsInPiece) continue
      yield { piece, last: false }
      rowsOfPiece = []
      piece = [{ sql, rows: rowsOfPiece }]
    }
  }
  yield { piece, last: true }
}

const waiting = new Map<number, { resolve(answer: any): void; reject(failure: Error): void }>()
let lastId = 0
/** All databases share a worker: the engine is large, and a phone loads it once. */
let worker: Worker | undefined
function startWorker() {
  const started = new Worker(new URL('./sqliteWorker.ts', import.meta.url), { type: 'module', name: 'databases' })
  started.onmessage = ({ data }: MessageEvent<Tell>) => {
    const caller = waiting.get(data.id)
    waiting.delete(data.id)
    if (data.failure !== undefined) caller?.reject(Object.assign(new Error(data.failure), { sql: data.sql }))
    else caller?.resolve(data.answer)
  }
  started.onerror = ({ message }) => {
    started.terminate()
    worker = undefined
    for (const caller of waiting.values()) caller.reject(new Error(message))
    waiting.clear()
  }
  return started
}

/** A database in the worker: opened once, then asked by messages, one call after the other. */
export async function openWorkerEngine(database: string, onTrouble: (trouble: Trouble) => void): Promise<Engine> {
  const call = (ask: Ask['ask'], args: unknown[] = []) =>
    new Promise<any>((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, { resolve, reject })
      worker ??= startWorker()
      // as text: what screens hold is reactive, which a message does not take; and many rows travel faster so
      worker.postMessage(JSON.stringify({ id, database, ask, args } satisfies Ask))
    })

  async function run(statements: Statement[]) {
    let storing: Promise<void> | undefined
    try {
      for (const { piece, last } of piecesOf(statements)) {
        // the next piece is on its way while the worker stores the one before
        const before = storing
        storing = call('runPiece', [piece, { first: !before, last }])
        storing.catch(() => {})
        await before
        // nothing is awaited before the second piece, and the page has to answer its user there too
        if (!before && !last) await new Promise(resolve => setTimeout(resolve))
      }
      await storing
    } catch (failure) {
      // a worker that has failed has nothing to roll back
      await call('rollBack').catch(() => {})
      throw failure
    }
  }
  /** Nothing may get between the pieces of a transaction: it would see them, and be undone with them. */
  let turn: Promise<unknown> = Promise.resolve()
  function inTurn<T>(work: () => Promise<T>) {
    const done = turn.then(open).then(work)
    turn = done.catch(() => {})
    return done
  }

  let openedIn: Worker | undefined
  /** Opens the database in the worker that runs now: one that was started after a failure has not opened it yet. */
  async function open() {
    if (openedIn && openedIn === worker) return
    try {
      const trouble: Trouble | undefined = await call('open')
      openedIn = worker
      if (trouble) onTrouble(trouble)
    } catch (failure) {
      onTrouble(/quota/i.test(String(failure)) ? 'full' : 'unavailable')
      throw failure
    }
  }
  await open()
  return {
    run: statements => inTurn(() => run(statements)),
    all: (sql, params = []) => inTurn(() => call('all', [sql, params])),
  }
}

import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import type { Trouble } from './database'
import type { Ask, Tell } from './databaseWorker'
import { engineOn, type PiecewiseEngine } from './sqlite'

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
let loading: ReturnType<typeof sqlite3InitModule> | undefined
/** Without a network the engine may not come: whoever needs it next tries again. */
function load() {
  loading ??= sqlite3InitModule().catch(failure => {
    loading = undefined
    throw failure
  })
  return loading
}
const engines = new Map<string, PiecewiseEngine>()

async function open(name: string): Promise<Trouble | undefined> {
  const sqlite3 = await load()
  const file = `/${name}.db`
  const options = {
    name,
    initialCapacity: 8,
    // without this, an opening that fails deletes the files, even when it fails only because another page has them open
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const takeFiles = (tries: number): ReturnType<typeof sqlite3.installOpfsSAHPoolVfs> =>
    sqlite3.installOpfsSAHPoolVfs(options).catch(async failure => {
      if (tries === 1) throw failure
      // right after a reload the former page may still hold them
      await pause(300)
      return takeFiles(tries - 1)
    })
  const pool = await takeFiles(6)
  // a first start that was cut off has left fewer files, and the pool adds none where there are any
  await pool.reserveMinimumCapacity(options.initialCapacity)

  const connect = () => {
    const db = new pool.OpfsSAHPoolDb(file)
    try {
      // nobody else can open these files: what has been read need not be read again for the next statement. The pages are
      // large, as each access to the browser's storage takes the same time, however much it moves
      db.exec('PRAGMA locking_mode=EXCLUSIVE; PRAGMA page_size=32768; PRAGMA synchronous=NORMAL')
      db.exec('PRAGMA cache_size=-32000')
      if (db.selectValue('PRAGMA quick_check(1)') !== 'ok') throw new sqlite3.SQLite3Error(sqlite3.capi.SQLITE_CORRUPT)
      engines.set(name, engineOn(sqlite3, db))
    } catch (failure) {
      db.close()
      throw failure
    }
  }
  try {
    connect()
  } catch (failure) {
    const code = (failure as { resultCode?: number }).resultCode! & 255
    if (code !== sqlite3.capi.SQLITE_CORRUPT && code !== sqlite3.capi.SQLITE_NOTADB) throw failure
    await keep(name, pool.exportFile(file))
    pool.unlink(file)
    connect()
    return 'damaged'
  }
}

/** Puts a damaged file aside before a new one takes its place: somebody may still get the records out of it. */
async function keep(name: string, content: Uint8Array) {
  const folder = await navigator.storage.getDirectory()
  const kept = await folder.getFileHandle(`${name}-damaged-${Date.now()}.db`, { create: true })
  const access = await kept.createSyncAccessHandle()
  try {
    if (access.write(content as Uint8Array<ArrayBuffer>) < content.length) throw new Error('the phone is full')
    access.flush()
  } finally {
    access.close()
  }
}

const tell = (what: Tell) => postMessage(what)
onmessage = async (message: MessageEvent<string>) => {
  const { id, database, ask, args }: Ask = JSON.parse(message.data)
  try {
    const work = ask === 'open' ? () => open(database) : engines.get(database)![ask]
    tell({ id, answer: await (work as (...args: unknown[]) => unknown)(...args) })
  } catch (failure) {
    const { message = String(failure), sql } = failure as { message?: string; sql?: string }
    tell({ id, failure: message, sql })
  }
}

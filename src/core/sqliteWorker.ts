import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import type { Engine } from './database'
import type { Ask, Tell, Trouble } from './databaseWorker'
import { engineOn } from './sqlite'

const file = '/qav.db'
const tell = (what: Tell) => postMessage(what)

async function open(): Promise<{ engine: Engine; trouble?: Trouble }> {
  const sqlite3 = await sqlite3InitModule()
  const pool = await sqlite3.installOpfsSAHPoolVfs({ name: 'qav', initialCapacity: 8 })
  const connect = () => {
    const db = new pool.OpfsSAHPoolDb(file)
    db.exec('PRAGMA journal_mode=DELETE; PRAGMA synchronous=NORMAL; PRAGMA cache_size=-16000')
    if (db.selectValue('PRAGMA quick_check(1)') !== 'ok') {
      db.close()
      throw new Error('damaged')
    }
    return engineOn(db)
  }
  try {
    return { engine: connect() }
  } catch {
    // the damaged file is kept beside the new one: somebody may still get the records out of it
    const kept = `/qav-damaged-${Date.now()}.db`
    await pool.reserveMinimumCapacity(pool.getFileCount() + 4)
    pool.importDb(kept, pool.exportFile(file))
    pool.unlink(file)
    return { engine: connect(), trouble: 'damaged' }
  }
}

const opened = open()
opened.then(
  ({ trouble }) => tell({ opened: true, trouble }),
  failure => tell({ refused: String(failure) }),
)
onmessage = async ({ data }: MessageEvent<Ask>) => {
  try {
    const { engine } = await opened
    tell({ id: data.id, answer: await (engine[data.ask] as (...args: unknown[]) => unknown)(...data.args) })
  } catch (failure) {
    tell({ id: data.id, failure: String((failure as Error).message ?? failure) })
  }
}

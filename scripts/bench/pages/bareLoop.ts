// The fastest way found to store rows: they lie ready in the worker, each statement takes many of them, bound through
// the engine's own entry points, and the indexes are made last. Statements of 1 row or of 200 were slower, and so was
// keeping the indexes up.
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'

interface Work {
  table: string
  indexes: string[]
  columns: string
  rows: (string | number)[][]
}
const many = 25

onmessage = async ({ data: { table, indexes, columns, rows } }: MessageEvent<Work>) => {
  const { wasm, installOpfsSAHPoolVfs } = await sqlite3InitModule()
  const { OpfsSAHPoolDb } = await installOpfsSAHPoolVfs({ name: 'bare' })
  const { sqlite3_bind_text, sqlite3_bind_int, sqlite3_step, sqlite3_reset } = wasm.exports
  const buffer = Number(wasm.alloc(1 << 20))
  const encoder = new TextEncoder()

  const db = new OpfsSAHPoolDb('/bare.db')
  db.exec('PRAGMA page_size=32768; PRAGMA synchronous=NORMAL; PRAGMA cache_size=-32000')
  db.exec(table)
  const start = performance.now()
  db.exec('BEGIN')
  const insert = db.prepare(
    `INSERT INTO bas_c_tower (${columns}) VALUES ${Array(many).fill(`(${rows[0].map(() => '?')})`)}`,
  )
  const { pointer } = insert
  for (let from = 0; from < rows.length; from += many) {
    const heap = wasm.heap8u()
    let [at, place] = [buffer, 0]
    for (const row of rows.slice(from, from + many)) {
      for (const value of row) {
        if (typeof value === 'number') sqlite3_bind_int(pointer, ++place, value)
        else {
          let size = 0
          while (size < value.length && value.charCodeAt(size) < 128) heap[at + size] = value.charCodeAt(size++)
          if (size < value.length) size = encoder.encodeInto(value, heap.subarray(at, at + value.length * 3)).written
          sqlite3_bind_text(pointer, ++place, at, size, 0)
          at += size
        }
      }
    }
    sqlite3_step(pointer)
    sqlite3_reset(pointer)
  }
  insert.finalize()
  db.exec(indexes.join(';'))
  db.exec('COMMIT')
  const took = performance.now() - start
  const stored = db.selectValue('SELECT count(1) FROM bas_c_tower')
  db.close()
  postMessage(stored === rows.length ? took : NaN)
}

import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Engine, Row, Value } from './database'

const bindable = (value: Value) => (value === undefined ? null : typeof value === 'boolean' ? Number(value) : value)

/** Binds a row's values. Its texts share one buffer: the library's own way takes three times as long for each row. */
function rowBinder({ capi, wasm }: Sqlite3Static) {
  const encoder = new TextEncoder()
  let size = 1 << 16
  let buffer = wasm.alloc(size)
  return (statement: PreparedStatement, row: Value[]) => {
    if (row.length > statement.parameterCount) throw new Error('more values than the statement takes')
    // a letter takes three bytes at the most
    const needed = row.reduce<number>((sum, value) => sum + (typeof value === 'string' ? value.length * 3 : 0), 0)
    if (needed > size) buffer = wasm.realloc(buffer, (size = needed))
    let at = Number(buffer)
    row.forEach((value, index) => {
      if (typeof value !== 'string') return void statement.bind(index + 1, bindable(value))
      const { written } = encoder.encodeInto(value, wasm.heap8u().subarray(at, at + value.length * 3))
      capi.sqlite3_bind_text(statement.pointer!, index + 1, at, written, capi.SQLITE_STATIC)
      at += written
    })
  }
}

/** The engine's statements on an open SQLite database; runs in the worker and, in tests, on the page's own thread. */
export function engineOn(sqlite3: Sqlite3Static, db: Database): Engine {
  const bind = rowBinder(sqlite3)
  return {
    async run(statements) {
      db.exec('BEGIN')
      try {
        for (const { sql, params, rows } of statements) {
          const statement = db.prepare(sql)
          try {
            for (const row of rows ?? [params ?? []]) {
              bind(statement, row)
              while (statement.step());
              statement.reset(true)
            }
          } finally {
            statement.finalize()
          }
        }
        db.exec('COMMIT')
      } catch (failure) {
        // a full or failing disk has ended the transaction already
        try {
          db.exec('ROLLBACK')
        } catch {}
        throw failure
      }
    },
    async all(sql, params = []) {
      const bind = params.length ? params.map(bindable) : undefined
      return db.exec({ sql, bind, rowMode: 'object', returnValue: 'resultRows' }) as Row[]
    },
  }
}

import type { Database } from '@sqlite.org/sqlite-wasm'
import type { Engine, Row, Value } from './database'

const bindable = (value: Value) => (value === undefined ? null : typeof value === 'boolean' ? Number(value) : value)

/** The engine's statements on an open SQLite database; runs in the worker and, in tests, on the page's own thread. */
export function engineOn(db: Database): Engine {
  return {
    async run(statements) {
      db.exec('BEGIN')
      try {
        for (const { sql, params, rows } of statements) {
          const statement = db.prepare(sql)
          try {
            for (const row of rows ?? [params ?? []]) {
              if (row.length) statement.bind(row.map(bindable))
              while (statement.step());
              statement.reset()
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

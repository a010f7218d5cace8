import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Engine, Row, Statement, Value } from './database'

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

/** Where some statements stand in their transaction: a long one comes in several pieces. */
export interface Piece {
  first: boolean
  last: boolean
}
export interface PiecewiseEngine extends Engine {
  runPiece(statements: Statement[], piece: Piece): void
  rollBack(): void
}

/** The engine's statements on an open SQLite database; runs in the worker and, in tests, on the page's own thread. */
export function engineOn(sqlite3: Sqlite3Static, db: Database): PiecewiseEngine {
  const bind = rowBinder(sqlite3)
  const inTransaction = () => !sqlite3.capi.sqlite3_get_autocommit(db)
  // a full or failing disk has ended the transaction already
  const rollBack = () => void (inTransaction() && db.exec('ROLLBACK'))

  function runOne({ sql, params, rows }: Statement) {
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
  function runPiece(statements: Statement[], { first, last }: Piece) {
    if (first) db.exec('BEGIN')
    else if (!inTransaction()) throw new Error('an earlier piece has failed')
    let running: Statement | undefined
    try {
      for (running of statements) runOne(running)
      if (last) db.exec('COMMIT')
    } catch (failure) {
      rollBack()
      throw Object.assign(failure as Error, { sql: running?.sql })
    }
  }

  return {
    runPiece,
    rollBack,
    run: async statements => runPiece(statements, { first: true, last: true }),
    async all(sql, params = []) {
      const bind = params.length ? params.map(bindable) : undefined
      return db.exec({ sql, bind, rowMode: 'object', returnValue: 'resultRows' }) as Row[]
    },
  }
}

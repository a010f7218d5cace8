import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Engine, Row, Statement, Value } from './database'

const bindable = (value: Value) => (typeof value === 'boolean' ? Number(value) : (value ?? null))

/**
 * Binds a row's values. Its texts share one buffer and go straight to the engine's entry points: the library's own
 * way takes several times as long, which counts when 100,000 towers come.
 */
function rowBinder({ capi, wasm }: Sqlite3Static) {
  const { sqlite3_bind_text, sqlite3_bind_int, sqlite3_bind_null } = wasm.exports
  const encoder = new TextEncoder()
  let size = 1 << 16
  let buffer = Number(wasm.alloc(size))

  /** Returns the length in bytes. Most texts are codes and numbers, which need no encoder. */
  function write(text: string, heap: Uint8Array, at: number) {
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index)
      if (code > 127) return encoder.encodeInto(text, heap.subarray(at, at + text.length * 3)).written
      heap[at + index] = code
    }
    return text.length
  }
  return (statement: PreparedStatement) => {
    const { pointer, parameterCount } = statement
    return (row: Value[]) => {
      if (row.length > parameterCount) throw new Error('more values than the statement takes')
      // a letter takes three bytes at the most
      let needed = 0
      for (const value of row) if (typeof value === 'string') needed += value.length * 3
      if (needed > size) {
        size = needed
        buffer = Number(wasm.realloc(buffer, size))
      }
      const heap = wasm.heap8u()
      let at = buffer
      for (let place = 1; place <= parameterCount; place++) {
        const value = row[place - 1]
        if (typeof value === 'string') {
          const written = write(value, heap, at)
          sqlite3_bind_text(pointer, place, at, written, capi.SQLITE_STATIC)
          at += written
        } else if (value === undefined || value === null) sqlite3_bind_null(pointer, place)
        else if (typeof value === 'number' && value === (value | 0)) sqlite3_bind_int(pointer, place, value)
        else statement.bind(place, bindable(value))
      }
    }
  }
}

const many = 25
/** An INSERT of many rows as a faster one that takes 25 at a time, and one for the rows that are left over. */
function severalAtATime({ sql, params, rows }: Statement): Statement[] {
  const values = /^INSERT INTO \w+ \([\w, ]+\) VALUES (\([?, ]+\))$/.exec(sql)?.[1]
  if (!values || !Array.isArray(rows) || rows.length < 500) return [{ sql, params, rows }]
  const width = values.split(',').length
  if (rows.some(row => row.length !== width)) return [{ sql, rows }]
  const joined = Array.from({ length: Math.floor(rows.length / many) }, (_, at) =>
    ([] as Value[]).concat(...rows.slice(at * many, (at + 1) * many)),
  )
  return [
    { sql: sql + `, ${values}`.repeat(many - 1), rows: joined },
    { sql, rows: rows.slice(joined.length * many) },
  ]
}

/** Where some statements stand in their transaction: a long one comes in several pieces. */
interface Piece {
  first: boolean
  last: boolean
}
export interface PiecewiseEngine extends Engine {
  runPiece(statements: Statement[], piece: Piece): void
  rollBack(): void
}

/** The engine's statements on an open SQLite database; runs in the worker and, in tests, on the page's own thread. */
export function engineOn(sqlite3: Sqlite3Static, db: Database): PiecewiseEngine {
  const binderOf = rowBinder(sqlite3)
  const inTransaction = () => !sqlite3.capi.sqlite3_get_autocommit(db)
  function rollBack() {
    // a full or failing disk has ended the transaction already
    if (inTransaction()) db.exec('ROLLBACK')
  }

  function runOne({ sql, params, rows }: Statement) {
    const statement = db.prepare(sql)
    const bind = binderOf(statement)
    try {
      for (const row of rows ?? [params ?? []]) {
        bind(row)
        while (statement.step());
        statement.reset()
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
      for (running of statements) severalAtATime(running).forEach(runOne)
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

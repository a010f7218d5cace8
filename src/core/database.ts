import { phone } from '@/plugins/phone'
import { toast } from './feedback'

/**
 * The phone's local databases: SQLite files that the native shell reads and writes too. In the browser the same engine
 * runs in a worker on the browser's own storage, in tests in memory. SQL stands in one file for each family of tables,
 * with bound values, never in a screen.
 */
export type Value = string | number | null | undefined | boolean
export type Row = Record<string, any>
export interface Statement {
  sql: string
  /** For a statement that runs once. */
  params?: Value[]
  /**
   * For a statement that runs once for each row. The rows are read one by one: a generator can count them to show the
   * progress, and undo the whole transaction by throwing.
   */
  rows?: Iterable<Value[]>
}
export interface Engine {
  /** Runs the statements in one transaction: all of them, or, when one fails, none. */
  run(statements: Statement[]): Promise<void>
  all(sql: string, params?: Value[]): Promise<Row[]>
}

/** A statement has failed and changed nothing. Screens let it pass; the application tells the user. */
export class DatabaseFailed extends Error {
  override name = 'DatabaseFailed'
  /** The statement, where the engine names it. */
  get sql() {
    return (this.cause as { sql?: string } | undefined)?.sql
  }
}

const troubles = {
  damaged: '本地数据库已损坏，已保留原文件并新建数据库，请联系管理员恢复',
  full: '手机存储空间不足，无法打开本地数据库；记录仍在，请清理后重试',
  unavailable: '无法打开本地数据库(可能已在其他页面打开)，离线记录暂不可用',
}
export type Trouble = keyof typeof troubles

/** The shell's own SQL service, which shares the file with the native screens; nothing where the shell has none. */
async function shellEngine(name: string): Promise<Engine | undefined> {
  // 2: Android's own SQLite
  const file = { name: `${name}.db`, location: 'default', androidDatabaseImplementation: 2 }
  // where the shell has no such service, `phone.exec` asks the browser's stand-in, which answers this
  if ((await phone.exec('Database', 'open', [file])) === 'no such service') return
  return {
    async run(statements) {
      const whole = statements.map(({ rows, ...statement }) => (rows ? { ...statement, rows: [...rows] } : statement))
      await phone.exec('Database', 'run', [file.name, whole])
    },
    all: (sql, params = []) => phone.exec('Database', 'all', [file.name, sql, params]),
  }
}
export async function openEngine(name: string): Promise<Engine> {
  const shared = phone.inShell() && (await shellEngine(name))
  if (shared) return shared
  const { openWorkerEngine } = await import('./databaseWorker')
  return openWorkerEngine(name, trouble => toast(troubles[trouble], 'top', 8000))
}
let openNew = openEngine
/** Counts the engines put in place: a connection to a former one is not used again. */
let generation = 0
/** Puts another engine in place; what was opened before is forgotten. */
export function setEngine(next: (name: string) => Promise<Engine>) {
  openNew = next
  generation++
}

/** Names of tables and columns cannot be bound; only plain ones are let into a statement. */
export function identifier(name: string) {
  if (!/^[A-Za-z_]\w*$/.test(name)) throw new Error(`not a name: ${name}`)
  return name
}

/** A table by its columns and their types: `{ id: 'varchar(64)', status: 'varchar(2)' }`. */
type TableDef = Record<string, string>

interface Table {
  columns: TableDef
  indexes: string[][]
}

function localDatabase(name: string) {
  const tables = new Map<string, Table>()
  interface Connection {
    generation: number
    engine: Promise<Engine>
    /** The tables that are in the file, or are being made there. */
    made: Map<string, Promise<void>>
    /** Why a table could not be made, as on a full phone. */
    refusals: Map<string, Error>
  }
  let connection: Connection | undefined

  function connect(): Connection {
    if (connection?.generation === generation) return connection
    const opened: Connection = { generation, engine: openNew(name), made: new Map(), refusals: new Map() }
    connection = opened
    // a failed opening is tried again by whoever needs the database next
    opened.engine.catch(() => {
      if (connection === opened) connection = undefined
    })
    return opened
  }
  /** Makes the tables and columns that features have named and the file does not have yet. */
  async function ready() {
    const { engine: opening, made, refusals } = connect()
    const engine = await opening
    const missing = [...tables].filter(([table]) => !made.has(table))
    // on a phone each transaction takes its time: one makes all tables. If that fails, each table gets its own
    const together = makeTables(engine, missing)
    for (const [table, definition] of missing) {
      const making = together.catch(() => makeTables(engine, [[table, definition]]))
      made.set(table, making)
      making.catch((refusal: Error) => {
        made.delete(table)
        refusals.set(table, refusal)
      })
    }
    // a table that cannot be made (a full phone) must not keep the others from being read
    await Promise.allSettled(made.values())
    return engine
  }

  const ask = <T>(work: (engine: Engine) => Promise<T>) =>
    ready()
      .then(work)
      .catch(failure => {
        // if a table is missing because it could not be made, that reason is given. There is none for a table of the
        // flight app, which the app makes at its first flight
        const [, missing = ''] = /no such table: (\w+)/.exec(failure?.message) ?? []
        const cause = connection?.refusals.get(missing) ?? failure
        throw new DatabaseFailed(String(cause?.message ?? cause), { cause })
      })

  const db = {
    open: () => connect().engine,
    /** A feature that keeps rows on the phone names its tables once; they are there when the next statement runs. */
    define(table: string, columns: TableDef, indexes: string[][] = []) {
      const known = tables.get(identifier(table))
      tables.set(table, {
        columns: { ...known?.columns, ...columns },
        indexes: [...(known?.indexes ?? []), ...indexes],
      })
      connection?.made.delete(table)
    },
    run: (sql: string, params?: Value[]): Promise<void> => db.transaction([{ sql, params }]),
    /** The same statement for many rows, in one transaction. */
    insertRows: (sql: string, rows: Value[][]): Promise<void> => db.transaction([{ sql, rows }]),
    transaction: (statements: Statement[]) => ask(engine => engine.run(statements)),
    all: <T = Row>(sql: string, params?: Value[]) => ask(engine => engine.all(sql, params)) as Promise<T[]>,
    one: async <T = Row>(sql: string, params?: Value[]) => (await db.all<T>(sql, params))[0] as T | undefined,
    count: async (sql: string, params?: Value[]) => Number(Object.values((await db.one(sql, params)) ?? { n: 0 })[0]),
    ready,
    /** Makes what is missing; false when a table could not be made. */
    async complete() {
      await ready()
      return [...tables.keys()].every(table => connection?.made.has(table))
    },
  }
  return db
}

async function makeTables(engine: Engine, tables: [name: string, Table][]) {
  if (!tables.length) return
  const existing = await engine.all("SELECT name FROM sqlite_master WHERE type = 'table'")
  const names = new Set(existing.map(({ name }) => String(name).toLowerCase()))
  const changes = await Promise.all(
    tables.map(([name, { columns }]) => tableChanges(engine, name, columns, names.has(name.toLowerCase()))),
  )
  const indexes = tables.flatMap(([name, { indexes }]) => indexes.map(columns => createIndex(name, columns)))
  const statements = [...changes.flat(), ...indexes]
  if (statements.length) await engine.run(statements)
}
/** What makes the table, or the columns that it lacks. */
async function tableChanges(engine: Engine, table: string, columns: TableDef, exists: boolean): Promise<Statement[]> {
  const wanted = Object.entries(columns).map(([column, type]) => [identifier(column), type])
  if (!exists) {
    const list = wanted.map(definition => definition.join(' ')).join(', ')
    return [{ sql: `CREATE TABLE IF NOT EXISTS ${table} (${list})` }]
  }
  const existing = (await engine.all(`PRAGMA table_info(${table})`)).map(row => String(row.name).toLowerCase())
  const missing = wanted.filter(([column]) => !existing.includes(column.toLowerCase()))
  return missing.map(([column, type]) => ({ sql: `ALTER TABLE ${table} ADD COLUMN ${column} ${type}` }))
}

export const indexName = (table: string, columns: string[]) => [table, ...columns].map(identifier).join('_')
export const createIndex = (table: string, columns: string[]): Statement => ({
  sql: `CREATE INDEX IF NOT EXISTS ${indexName(table, columns)} ON ${table} (${columns.join(', ')})`,
})

export type LocalDatabase = ReturnType<typeof localDatabase>
export const qavdb = localDatabase('qav')
/** The drone's database, which the flight app writes. */
export const uavdb = localDatabase('uav')
export const ensureTables = qavdb.complete

/** An INSERT for the columns of one record, and its values in that order. */
export function insertInto(table: string, columns: string[], verb: 'INSERT' | 'INSERT OR REPLACE' = 'INSERT') {
  return `${verb} INTO ${identifier(table)} (${columns.map(identifier).join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`
}

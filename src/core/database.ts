import { toast } from './feedback'

/**
 * The phone's local database: an SQLite file shared with the native shell. In the browser the same engine runs in a
 * worker on the browser's own storage, in tests in memory. SQL stands in one file for each family of tables, with
 * bound values, never in a screen.
 */
export type Value = string | number | null | undefined | boolean
export type Row = Record<string, any>
export interface Statement {
  sql: string
  /** One list runs the statement once, several rows run it for each. */
  params?: Value[]
  rows?: Value[][]
}
export interface Engine {
  /** Runs the statements in one transaction: all of them, or, when one fails, none. */
  run(statements: Statement[]): Promise<void>
  all(sql: string, params?: Value[]): Promise<Row[]>
}

let engine: Promise<Engine> | undefined
let openEngine: () => Promise<Engine> = async () => (await import('./databaseWorker')).openWorkerEngine(sayTrouble)
export const setEngine = (open: () => Promise<Engine>) => {
  openEngine = open
  engine = undefined
}
function sayTrouble(trouble: 'damaged' | 'unavailable') {
  toast(
    trouble === 'damaged'
      ? '本地数据库已损坏，已保留原文件并新建数据库，请联系管理员恢复'
      : '无法打开本地数据库(可能已在其他页面打开)，离线记录暂不可用',
    'top',
    8000,
  )
}

export function initDb(): Promise<Engine> {
  engine ??= openEngine()
  // a failed opening is tried again by whoever needs the database next
  engine.catch(() => (engine = undefined))
  return engine
}

export const qavdb = {
  run: async (sql: string, params?: Value[]) => (await initDb()).run([{ sql, params }]),
  /** The same statement for many rows, in one transaction. */
  insertRows: async (sql: string, rows: Value[][]) => (await initDb()).run([{ sql, rows }]),
  transaction: async (statements: Statement[]) => (await initDb()).run(statements),
  all: async <T = Row>(sql: string, params?: Value[]) => (await (await initDb()).all(sql, params)) as T[],
  one: async <T = Row>(sql: string, params?: Value[]) => (await (await initDb()).all(sql, params))[0] as T | undefined,
  count: async (sql: string, params?: Value[]) => Number(Object.values((await qavdb.one(sql, params)) ?? { n: 0 })[0]),
}

/** Names of tables and columns cannot be bound; only plain ones are let into a statement. */
export function identifier(name: string) {
  if (!/^[A-Za-z_]\w*$/.test(name)) throw new Error(`not a name: ${name}`)
  return name
}

export const dbService = {
  initDb,
  createTable: (name: string, columns: string) =>
    qavdb.run(`CREATE TABLE IF NOT EXISTS ${identifier(name)} (${columns})`),
  dropTable: (name: string) => qavdb.run(`DROP TABLE IF EXISTS ${identifier(name)}`),
  exebatchSql: (sql: string, params?: Value[]) => qavdb.run(sql, params),
}

/** A table by its columns and their types: `{ id: 'varchar(64)', status: 'varchar(2)' }`. */
export type TableDef = Record<string, string>
const tables = new Map<string, TableDef>()
/** A feature that keeps rows on the phone names its tables once; missing ones and missing columns are then made. */
export function defineTable(name: string, columns: TableDef) {
  tables.set(identifier(name), { ...tables.get(name), ...columns })
}
export async function ensureTables() {
  for (const [name, columns] of tables) {
    const defs = Object.entries(columns).map(([column, type]) => `${identifier(column)} ${type}`)
    await qavdb.run(`CREATE TABLE IF NOT EXISTS ${name} (${defs.join(', ')})`)
    const there = new Set((await qavdb.all(`PRAGMA table_info(${name})`)).map(row => String(row.name).toLowerCase()))
    for (const [column, type] of Object.entries(columns)) {
      if (!there.has(column.toLowerCase())) await qavdb.run(`ALTER TABLE ${name} ADD COLUMN ${column} ${type}`)
    }
  }
}
/** An INSERT for the columns of one record, and its values in that order. */
export function insertInto(table: string, columns: string[], verb: 'INSERT' | 'INSERT OR REPLACE' = 'INSERT') {
  return `${verb} INTO ${identifier(table)} (${columns.map(identifier).join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`
}

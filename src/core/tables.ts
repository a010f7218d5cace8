import { phone } from '@/plugins/phone'
import { createIndex, indexName, insertInto, type LocalDatabase, qavdb, type Statement, type Value } from './database'

/** "id" is a text that every row has. */
type Kind = 'id' | 'text' | 'integer' | 'real'
type Columns = Record<string, Kind>
const sqlTypes = { id: 'varchar(64)', text: 'varchar(500)', integer: 'integer', real: 'real' }

type Read<Of extends Columns> = { -readonly [Name in keyof Of as Of[Name] extends 'id' ? Name : never]: string } & {
  -readonly [Name in keyof Of as Of[Name] extends 'id' ? never : Name]?: Of[Name] extends 'text' ? string : number
}
/** A row of a table as it is read: a column without a value is absent. */
export type RowOf<Table> = Table extends { one(): Promise<infer Row> } ? NonNullable<Row> : never
type Written<Of> = { [Name in keyof Of]?: Value }
/** The value that each named column must have, or a list of possible ones; `null` stands for none or an empty text. */
type Where<Of> = { [Name in keyof Of]?: Value | readonly Value[] }
/** Columns, each with the member of a server's record that fills it. */
type Members<Of> = { readonly [Name in keyof Of]?: string }
/** A column as most servers name it: `tower_id` is `towerId`, and `PART_NAME` is `partName`. */
type Sent<Name extends string> = Name extends `${infer First}_${infer Rest}`
  ? `${Lowercase<First>}${Capitalize<Sent<Lowercase<Rest>>>}`
  : Name extends Uppercase<Name>
    ? Lowercase<Name>
    : Name
function sentAs(column: string) {
  const isOneWord = !column.includes('_') && /[a-z]/.test(column)
  return isOneWord ? column : column.toLowerCase().replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())
}
/** A server's record, as far as such columns are filled from it. */
export type RecordFor<Filled> = { [Member in Filled[keyof Filled] & string]?: Value }
interface Reading {
  /** Without it the rows come as they were written. */
  order?: string
  limit?: number
  offset?: number
}
interface Options<Of> {
  db?: LocalDatabase
  /** What the rows are searched by. */
  indexes?: (keyof Of & string)[][]
  /** The shell makes this table, with columns of its own: the client makes it only in a browser. */
  native?: boolean
}

/**
 * A table of the local database, with the plain statements that most need. `insert`, `update` and `remove` only return
 * a statement: those that belong together go into one `transaction`. Joins are written as SQL beside the table.
 *
 *     await qavdb.transaction([visits.update({ opid }, { opstatus: '2' }), visitFiles.insert(photo)])
 */
export function table<const Of extends Columns>(name: string, columns: Of, options: Options<Of> = {}) {
  const { db = qavdb, indexes = [], native } = options
  const names = Object.keys(columns)
  const types = Object.fromEntries(names.map(column => [column, sqlTypes[columns[column]]]))
  if (!native || !phone.inShell()) db.define(name, types, indexes)

  // some shells bind every number as a fraction, and 1 would be stored as the text "1.0"
  const bound = (column: string, value: Value) =>
    typeof value === 'number' && sqlTypes[columns[column]].startsWith('varchar') ? String(value) : value

  function condition(where: Where<Of>) {
    const params: Value[] = []
    const tests = Object.entries(where).map(([column, wanted]: [string, Where<Of>[string]]) => {
      if (wanted === null) return `coalesce(${column}, '') = ''`
      // an id that is missing finds nothing; left out, it would find all
      const values = [wanted].flat() as Value[]
      params.push(...values.map(value => bound(column, value)))
      return `${column} IN (${values.map(() => '?').join(', ')})`
    })
    return { sql: tests.length ? ` WHERE ${tests.join(' AND ')}` : '', params }
  }
  /** Each column under the name it has here: the shell's own file may spell it in other letters. */
  const selected = names.map(column => `${name}.${column} AS ${column}`).join(', ')

  /** The rows that the rest of a statement finds: `select('WHERE instr(tower_name, ?) > 0', [text])`. */
  async function select(rest: string, params?: Value[]) {
    const rows = await db.all<Record<string, Value>>(`SELECT ${selected} FROM ${name} ${rest}`, params)
    return rows.map(read)
  }
  /** A shell may have made a column with another type, and give a number where a text belongs. */
  function read(row: Record<string, Value>) {
    const values: Record<string, Value> = {}
    for (const [column, value] of Object.entries(row)) {
      if (value === null || value === undefined) continue
      const isText = columns[column] === 'id' || columns[column] === 'text'
      if (isText) values[column] = String(value)
      // a blank text is not the number 0
      else values[column] = String(value).trim() && Number.isFinite(Number(value)) ? Number(value) : value
    }
    return values as Read<Of>
  }
  function all(where: Where<Of> = {}, { order = 'rowid', limit = -1, offset = 0 }: Reading = {}) {
    const { sql, params } = condition(where)
    return select(`${sql} ORDER BY ${order} LIMIT ? OFFSET ?`, [...params, limit, offset])
  }

  const members = Object.fromEntries(names.map(column => [column, sentAs(column)])) as {
    readonly [Name in keyof Of & string]: Sent<Name>
  }

  return {
    name,
    /** For `insertFrom`, where the server's records have all columns, under the names that most servers use. */
    members,
    /** `members` without the columns that are filled otherwise, or not at all. */
    membersWithout<Own extends keyof typeof members>(...own: Own[]) {
      const sent = Object.entries(members).filter(([column]) => !own.includes(column as Own))
      return Object.fromEntries(sent) as Omit<typeof members, Own>
    },
    select,
    all,
    one: async (where?: Where<Of>): Promise<Read<Of> | undefined> => (await all(where, { limit: 1 }))[0],
    count(where: Where<Of> = {}) {
      const { sql, params } = condition(where)
      return db.count(`SELECT count(1) FROM ${name}${sql}`, params)
    },
    insert(rows: Written<Of> | readonly Written<Of>[]): Statement {
      const values = (row: Written<Of>) => names.map(column => bound(column, row[column]))
      return { sql: insertInto(name, names), rows: ([rows].flat() as Written<Of>[]).map(values) }
    },
    /** A row for each of a server's records, made only as it is stored; `same` is what all the rows have alike. */
    insertFrom<const Filled extends Members<Of>>(
      records: Iterable<NoInfer<RecordFor<Filled>>>,
      members: Filled,
      same: Written<Of> = {},
    ): Statement {
      const filled = Object.entries(members) as [string, keyof RecordFor<Filled>][]
      const alike = Object.keys(same).map(column => bound(column, same[column]))
      function* rows() {
        for (const record of records) {
          const row: Value[] = []
          for (let at = 0; at < filled.length; at++) row.push(bound(filled[at][0], record[filled[at][1]]))
          row.push(...alike)
          yield row
        }
      }
      return { sql: insertInto(name, [...Object.keys(members), ...Object.keys(same)]), rows: rows() }
    },
    /** For statements that write most of a large table: its indexes are made faster afterwards than kept up. */
    indexedAfter: (statements: Statement[]): Statement[] => [
      ...indexes.map(columns => ({ sql: `DROP INDEX IF EXISTS ${indexName(name, columns)}` })),
      ...statements,
      ...indexes.map(columns => createIndex(name, columns)),
    ],
    update(where: Where<Of>, changes: Written<Of>): Statement {
      const { sql, params } = condition(where)
      const changed = Object.keys(changes)
      return {
        sql: `UPDATE ${name} SET ${changed.map(column => `${column} = ?`).join(', ')}${sql}`,
        params: [...changed.map(column => bound(column, changes[column])), ...params],
      }
    },
    remove(where: Where<Of>): Statement {
      const { sql, params } = condition(where)
      return { sql: `DELETE FROM ${name}${sql}`, params }
    },
  }
}

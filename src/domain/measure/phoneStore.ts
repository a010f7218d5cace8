import { account, context } from '@/core/context'
import type { Statement } from '@/core/database'
import { makeId } from '@/core/ids'
import { table } from '@/core/tables'
import { type Member, textOf } from '@/kit/form'
import type { Measurement, Verdict } from './measurement'
import { namesOf, towerOf } from './phone'

// The measurements that were taken without signal. A row stays until the server has it.

/** A measurement on the phone, under the names of the form. */
export type Saved<R> = R & {
  id: string
  deptId?: string
  /** When it was saved; of a draft of an earlier day, when it was measured. */
  createDate?: string
}
type Tied = Record<string, string | number | undefined>
/** What a row of a list adds for the upload. */
type Mark<R> = (row: Saved<R>) => object
/**
 * How the phone keeps the user's measurements: `inTable` does so in a row for each. Where kinds share a store, `tied` says
 * which are meant.
 */
export interface PhoneStore<R> {
  count(tied?: Tied): Promise<number>
  /** Newest first. */
  all(tied?: Tied): Promise<Saved<R>[]>
  /** All rows of a measurement, with what its fields have computed: they are written together, or not at all. */
  insert(record: R, verdict: Verdict | undefined, createDate: string): Statement[]
  remove(row: Saved<R>): Statement[]
  /** What the upload sends. */
  body(rows: Saved<R>[], mark: Mark<R>): object
}

/** A table of measurements: its columns are texts, as they were typed, and each row is somebody's. */
export function measurementTable<const Column extends string>(name: string, columns: readonly Column[]) {
  const texts = Object.fromEntries(columns.map(column => [column, 'text'])) as Record<Column, 'text'>
  const owned = { id: 'id', user_id: 'text', account: 'text' } as const
  return table(name, { ...owned, ...texts }, { indexes: [['id'], ['account']] })
}
/** The condition that finds the user's own rows. */
export const mine = () => ({ account: account() })
/** What every new row gets. */
export const owned = () => ({ id: makeId(), ...mine(), user_id: context.user.id })
export const newestFirst = (column = 'create_date') => ({ order: `${column} DESC, rowid DESC` })

/**
 * The columns of a table, each with the member of the form that it keeps. The server takes it under that name, or under
 * a second one: `{ tower_id: 'towerId', total_offset: ['totalOffset', 'totalOffsetStr'] }`. What stays on the phone has
 * the member alone in a list.
 */
export type Columns<R> = Readonly<
  Record<string, Member<Saved<R>> | readonly [member: Member<Saved<R>>, sentAs?: string]>
>

interface InTable<R> {
  /** The member of the upload that holds the records. */
  sentIn: string
  /** The column by which the newest is found. */
  latest?: string
  /** What is kept beside the form's own members and the code of the verdict, which is `result`. */
  saved?(record: R, verdict?: Verdict): Partial<Saved<R>>
  /** Finds the names of the place and the labels of codes, where that is not only a tower's `lineName` and `towerNo`. */
  named?(row: Saved<R>): Promise<Partial<R>>
  /** What the server takes of that. */
  sentToo?(row: Saved<R>): object
}
const ofTower = async <R extends Measurement>({ towerId }: R) => namesOf(await towerOf(towerId)) as Partial<R>
/** Keeps each measurement in a row of its own. */
export function inTable<R extends Measurement>(name: string, columns: Columns<R>, options: InTable<R>) {
  const { sentIn, latest, saved, named = ofTower, sentToo } = options
  const table = measurementTable(name, Object.keys(columns))
  const members = Object.entries(columns).map(([column, as]) => {
    const [member, sentAs] = typeof as === 'string' ? [as, as] : as
    return { column, member, sentAs }
  })
  const sent = (row: Saved<R>) => ({
    id: row.id,
    ...Object.fromEntries(
      members.flatMap(({ member, sentAs }) => (sentAs ? [[sentAs, Reflect.get(row, member)]] : [])),
    ),
    ...sentToo?.(row),
  })
  return {
    table,
    sent,
    count: (tied?: Tied) => table.count({ ...mine(), ...tied }),
    async all(tied?: Tied) {
      const rows = await table.all({ ...mine(), ...tied }, newestFirst(latest))
      return Promise.all(
        rows.map(async stored => {
          const values = members.map(({ column, member }) => [member, stored[column] ?? ''])
          const row: Saved<R> = { ...Object.fromEntries(values), id: stored.id }
          return { ...row, ...(await named(row)), id: stored.id }
        }),
      )
    },
    insert(record: R, verdict: Verdict | undefined, createDate: string, id = makeId()) {
      const common = { deptId: context.user.deptId, createDate, result: verdict?.code }
      const row = { ...record, ...common, ...saved?.(record, verdict) }
      const values = members.map(({ column, member }) => [column, textOf(Reflect.get(row, member))])
      return [table.insert({ ...Object.fromEntries(values), ...owned(), id })]
    },
    remove: ({ id }: Saved<R>) => [table.remove({ id })],
    body: (rows: Saved<R>[], mark: Mark<R>) => ({ [sentIn]: rows.map(row => ({ ...sent(row), ...mark(row) })) }),
  }
}

import type { RowParams } from '@/core/screens'
import type { World } from '../demo/world'

export type Rows = Record<string, Record<string, string | number>[]>
/** How a state is opened to be looked at, and by the test that opens every screen. */
export interface Sample<Params = object> {
  /** Who is logged in: "wangfang" unless it says otherwise; "gaolin" is on the provincial deployment. */
  as?: string
  /** Plain data, which may be taken from the demo's world. */
  params?: Params | ((world: World) => Params)
  /** Before it opens, the person downloads all that the demo offers: towers, base data, plans, fault orders. */
  downloaded?: true
  /**
   * Rows that lie on the phone before it opens, by table: `{ olvu_job_op: [{ opid: 'v-1', opstatus: '2' }] }`. A table
   * that has an `account` gets the person's. They stay for the states that open after it.
   */
  rows?: Rows | ((world: World) => Rows)
}
type Needing<Table> = { [Name in keyof Table]: {} extends RowParams<Table[Name]> ? never : Name }[keyof Table]
/** The file `samples.ts` beside a table of screens: a state that cannot open without parameters must stand in it. */
export type Samples<Table> = { [Name in keyof Table]?: Sample<RowParams<Table[Name]>> } & {
  [Name in Needing<Table>]: { params: unknown }
}

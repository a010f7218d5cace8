/**
 * A column of `DataTable.vue`, which draws rows of figures:
 *
 *     const columns: Column<Team>[] = [
 *       { label: '班组', text: team => team.name, tap: team => () => openTeam(team) },
 *       { label: '到位率', text: team => team.rate, tone: team => (team.late ? 'bad' : undefined) },
 *     ]
 */
export interface Column<R> {
  label: string
  /** A cell without a value shows a dash. */
  text: (row: R, index: number) => string | number | null | undefined
  tap?: Tap<R>
  /** Colours the cell: something is wrong, wants attention, or is in order. */
  tone?: (row: R) => 'bad' | 'warn' | 'good' | undefined
  /** A first column that holds a mark, not a name. */
  narrow?: boolean
  /** Each cell holds one character, which stands on a disc in the colour of `tone`. */
  badge?: boolean
}
/** What a tap does; nothing where the row or cell cannot be tapped. */
export type Tap<R> = (row: R) => (() => unknown) | false | undefined

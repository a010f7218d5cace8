export interface Column<R> {
  label: string
  /** A cell without a value shows a dash. */
  text: (row: R, index: number) => string | number | null | undefined
  /** What a tap on the cell does; cells for which it answers nothing cannot be tapped. */
  tap?: Tap<R>
  /** Colours the cell: something is wrong, wants attention, or is in order. */
  tone?: (row: R) => 'bad' | 'warn' | 'good' | undefined
  /** A first column that holds a mark, not a name. */
  narrow?: boolean
  /** Its one character stands on a disc of its tone. */
  badge?: boolean
}
export type Tap<R> = (row: R) => (() => unknown) | false | undefined

export interface Column<R> {
  label: string
  /** A cell without a value shows a dash. */
  text: (row: R, index: number) => string | number | null | undefined
  /** What a tap on the cell does; cells for which it answers nothing cannot be tapped. */
  tap?: Tap<R>
}
export type Tap<R> = (row: R) => (() => unknown) | false | undefined

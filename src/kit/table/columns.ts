export interface Column<R> {
  label: string
  /** A cell without a value shows a dash. */
  text: (row: R, index: number) => string | number | null | undefined
}

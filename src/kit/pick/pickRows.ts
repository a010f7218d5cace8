import { openPopup } from '@/core/feedback'

export interface PickOptions<R> {
  title: string
  rows: readonly R[]
  label: (row: R) => string
  /** A second line. */
  note?: (row: R) => string | undefined
  /** Rows chosen when the list opens. */
  chosen?: readonly R[]
  /** What is said when nothing was chosen; false lets the user confirm that it is nobody. */
  least?: string | false
  /** Rows that the search hides when the user confirms do not count. */
  shownOnly?: boolean
}
const open = <R>(options: PickOptions<R> & { many: boolean }) => openPopup<R[]>(() => import('./RowSheet.vue'), options)

/** Lets the user choose several of many rows, found by characters or pinyin; nothing when the user gave up. */
export const pickMany = <R>(options: PickOptions<R>) => open({ ...options, many: true })
/** The same for one of many; for a handful of rows `pick` and its action sheet are quicker. */
export const pickOne = async <R>(options: PickOptions<R>) => (await open({ ...options, many: false }))?.[0]

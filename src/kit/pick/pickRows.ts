import { openPopup, pick } from '@/core/feedback'
import type { Telling } from '@/kit/form/checks'
import type { Page, Refusal } from '@/kit/list/pagedList'

/**
 * Lists to choose from, in a sheet over the screen. They return nothing when the user gave up.
 *
 *     const line = await pickOne({ title: '选择线路', rows: lines, label: line => line.lineName })
 *     const person = { label: (row: Staff) => row.empName, idOf: (row: Staff) => row.id }
 *     const people = await pickMany({ title: '参与人', pages: staffPage, ...person })
 *
 * One of a few fixed choices is asked for by `pick` of `core/feedback`.
 */

export interface PickOptions<R> {
  title: string
  /** All rows, which are searched on the phone, by characters or pinyin. */
  rows?: readonly R[]
  /** Or the pages of a server, which does the search. */
  pages?: (pageNo: number, search: string) => Promise<Page<R> | Refusal | undefined>
  /** What stands in the search field, and in place of rows, where the usual words do not fit. */
  placeholder?: string
  empty?: string
  /** For a server that cannot search: there is no search field. */
  withoutSearch?: boolean
  label: (row: R) => string
  /** A second line. */
  note?: (row: R) => string | undefined
  /** The heading that a row stands under; rows of one heading follow each other. */
  group?: (row: R) => string
  /** What a row is known by when it comes again, as rows from `pages` do. */
  idOf?: (row: R) => unknown
  /** Rows chosen when the list opens. */
  chosen?: readonly R[]
}
export interface ManyOptions<R> extends PickOptions<R> {
  /** The user may confirm without a choice. */
  mayBeNone?: boolean
  /** What the button says that confirms these rows, where a tap on it does more than to choose them. */
  confirmText?: (rows: readonly R[]) => string
  /** What is said when he confirms without a choice, and may not. */
  noneChosen?: string
  /** How that is said. */
  tellBy?: Telling
  /** What the button is called that takes all ticks away; without it there is none. */
  untickAll?: string
  /** A ticked row that a search hides when the user confirms does not count; the others come in the list's order. */
  shownOnly?: boolean
  /** Told which rows are listed when the user confirms: for choices in which it matters what stood side by side. */
  listed?: (rows: R[]) => void
}
const open = <R>(options: ManyOptions<R> & { many: boolean }) => openPopup<R[]>(() => import('./RowSheet.vue'), options)

/** Lets the user choose several of many rows; returns them in the order of the taps. */
export const pickMany = <R>(options: ManyOptions<R>) => open({ ...options, many: true })
/** The same for one of many; for a handful of rows `pick` and its action sheet are quicker. */
export const pickOne = async <R>(options: PickOptions<R>) => (await open({ ...options, many: false }))?.[0]
/** For one of a few or many rows: by the action sheet while they fit on it, else with a search. */
export const pickAmong = <R>(title: string, rows: readonly R[], label: (row: R) => string) =>
  rows.length > 9 ? pickOne({ title, rows, label }) : pick(title, rows, label)

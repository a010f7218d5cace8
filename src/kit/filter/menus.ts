import { pickAmong } from '@/kit/pick/pickRows'

/** One filter of a list that acts at once; `FilterMenus.vue` draws a row of them. */
export interface FilterMenu {
  name: string
  /** The choice in force, which stands in place of the name. */
  chosen?: string
  open(): unknown
}

/** One of the rows, or null for the entry above them that lifts the filter; nothing when the user gave up. */
export async function pickOrAll<R>(title: string, rows: readonly R[], label: (row: R) => string, all = '全部') {
  const entries = [{ text: all, row: null }, ...rows.map(row => ({ text: label(row), row }))]
  return (await pickAmong<{ text: string; row: R | null }>(title, entries, entry => entry.text))?.row
}

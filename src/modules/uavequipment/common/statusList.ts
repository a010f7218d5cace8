import { ref } from 'vue'
import { alert } from '@/core/feedback'
import { listScreen, type ListScreen } from '@/kit/list/listScreen'
import type { Counts, ListTable, Tab } from '@/kit/list/listTable'
import { orderStatus } from './assumed'
import { waiting } from './service'

interface Listed {
  status?: string | number
}
export interface StatusTab<R> extends Tab {
  /** The statuses whose rows it counts and shows. */
  statuses?: readonly string[]
  /** Whether a row belongs here, where its status does not tell. */
  holds?: (row: R) => boolean
}
interface StatusTable<R> extends Omit<ListTable<R>, 'pages' | 'tabs' | 'search' | 'renewsOnReturn'> {
  /** All rows at once: those of one tab, or without `orderStatus` all that there are. */
  load: (params: { orderStatus?: string }) => Promise<R[]>
  tabs: readonly StatusTab<R>[]
  /** Searches in the list itself: the found rows are shown until the user taps a tab or pulls. */
  find?: (variableName: string) => Promise<R[]>
}
const askKeyword = () => void alert('提示', '请输入关键字！')
const keywordSearch = { placeholder: '请输入关键字', onEnter: true, needed: true }

/** A list of applications or orders with a tab for each stage. */
export function statusList<R extends Listed>({ load, tabs, find, ...table }: StatusTable<R>): ListScreen<R> {
  const holds = ({ holds, statuses }: StatusTab<R>, row: R) =>
    holds?.(row) ?? statuses?.includes(String(row.status)) ?? true
  const rowsIn = (tab: StatusTab<R>, rows: R[]) => rows.filter(row => holds(tab, row))
  const countsOf = (rows: R[]): Counts => Object.fromEntries(tabs.map(tab => [tab.code, rowsIn(tab, rows).length]))

  /** All rows as they were loaded last: the tabs' counts are taken from them. */
  let allRows: Promise<R[]> | undefined
  function loadAll() {
    const loading = load({})
    allRows = loading
    loading.catch(() => {
      if (allRows === loading) allRows = undefined
    })
    return loading
  }
  /** Rows that a pull or a search has fetched before it renews the list: where they cannot be had, the list stays. */
  let fetched: R[] | undefined
  let keyword = ''
  /** What the list showed last: the tab's code, or the keyword behind a "?". */
  let shown: string | undefined

  async function pages({ tab: code }: { tab: string }) {
    const before = shown
    shown = keyword ? `? ${keyword}` : code
    const rows = fetched
    fetched = undefined
    if (rows) return rows
    // the same tab is loaded again after an action or a return: rows may have moved between the tabs, and are counted
    // anew
    if (shown === before || !shown) void loadAll().catch(() => {})
    if (keyword) return find!(keyword)
    const tab = tabs.find(other => other.code === code)
    return tab ? loadTab(tab) : (allRows ?? loadAll())
  }
  async function loadTab(tab: StatusTab<R>) {
    const rows = rowsIn(tab, await load({ orderStatus: orderStatus(tab.statuses ?? [tab.code]) }))
    if (rows.length) return rows
    // a service that knows the tab's statuses by another value answers none: then all rows say what belongs there
    const isEmpty = !rowsIn(tab, await (allRows ?? loadAll())).length
    return isEmpty ? [] : rowsIn(tab, await loadAll())
  }
  const items = [{ code: '', label: '全部' }, ...tabs]
  const screen = listScreen<R>({
    ...table,
    pages,
    tabs: { items, counts: async () => countsOf(await (allRows ?? loadAll())), showsZero: true },
    search: find && keywordSearch,
    renewsOnReturn: true,
  })
  const { show } = screen
  screen.show = tab => {
    screen.text = keyword = ''
    return show(tab)
  }
  screen.pull = async () => {
    const { tab } = screen
    const rows = await loadAll()
    // another tab that was tapped meanwhile stays
    if (screen.tab !== tab) return
    fetched = rows
    await screen.show('')
  }
  screen.search = async () => {
    const text = screen.text.trim()
    if (!find || !text) return askKeyword()
    fetched = await waiting(() => find(text))
    keyword = text
    await show('')
  }
  return screen
}

interface SearchTable<R> extends Omit<ListTable<R>, 'pages' | 'tabs' | 'search'> {
  find: (variableName: string) => Promise<R[]>
  /** A pull searches again; else it leaves the rows as they are. */
  pullSearches?: boolean
}
/** The search beside such a list: it begins empty, and wants a keyword. */
export function keywordList<R>({ find, pullSearches, ...table }: SearchTable<R>): ListScreen<R> {
  /** What was searched for last: the rows are renewed by it, whatever has been typed since. */
  const keyword = ref('')
  let fetched: R[] | undefined
  async function pages() {
    const rows = fetched
    fetched = undefined
    return rows ?? (keyword.value ? find(keyword.value) : [])
  }
  const screen = listScreen<R>({
    ...table,
    pages,
    search: keywordSearch,
    get empty() {
      return keyword.value ? undefined : '输入关键字，查找记录'
    },
  })
  screen.search = async () => {
    const text = screen.text.trim()
    if (!text) return askKeyword()
    fetched = await waiting(() => find(text))
    keyword.value = text
    await screen.restart()
  }
  screen.pull = pullSearches ? screen.search : async () => {}
  return screen
}

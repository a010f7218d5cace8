import { ref } from 'vue'
import { alert } from '@/core/feedback'
import { type Counts, listScreen, type ListScreen, type ListTable, type Tab } from '@/kit/list'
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
interface StatusTable<R> extends Omit<ListTable<R>, 'pages' | 'tabs' | 'search'> {
  /** All rows at once: those of one tab, or without `orderStatus` all that there are. */
  load: (params: { orderStatus?: string }) => Promise<R[]>
  tabs: readonly StatusTab<R>[]
  /** Searches in the list itself: the found rows are shown until the user taps a tab or pulls. */
  find?: (variableName: string) => Promise<R[]>
}
const askKeyword = () => void alert('提示', '请输入关键字！')
/** Searches when the user says so, not while he types, and only with a text. */
const keywordSearch = { placeholder: '请输入关键字', onEnter: true, needed: true }

/** A list of applications or orders with a tab for each stage. */
export function statusList<R extends Listed>({ load, tabs, find, ...table }: StatusTable<R>): ListScreen<R> {
  const belongsIn = ({ holds, statuses }: StatusTab<R>, row: R) =>
    holds?.(row) ?? statuses?.includes(String(row.status)) ?? true
  const rowsIn = (tab: StatusTab<R>, rows: R[]) => rows.filter(row => belongsIn(tab, row))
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
  /** Rows for `pages` that a pull or a search has fetched before it touches the list: if it fails, the list stays. */
  let fetched: R[] | undefined
  /** What the list was searched for; empty while it shows a tab. */
  let keyword = ''
  /** What was loaded last: the tab's code, or the keyword behind a "?". */
  let lastLoaded: string | undefined

  async function pages({ tab: code }: { tab: string }) {
    const toLoad = keyword ? `? ${keyword}` : code
    const isLoadedAgain = toLoad === lastLoaded
    lastLoaded = toLoad
    const rows = fetched
    fetched = undefined
    if (rows) return rows
    // after an action or a return, rows may stand in another tab than before: all are loaded anew for the counts
    if (isLoadedAgain || !toLoad) void loadAll().catch(() => {})
    if (keyword) return find!(keyword)
    const tab = tabs.find(other => other.code === code)
    return tab ? loadTab(tab) : (allRows ?? loadAll())
  }
  async function loadTab(tab: StatusTab<R>) {
    const rows = rowsIn(tab, await load({ orderStatus: orderStatus(tab.statuses ?? [tab.code]) }))
    if (rows.length) return rows
    // the service may know the tab's statuses by another value, and return no rows: the tab's rows are then found among
    // all rows. The rows of the last count may be old: if some of them belong to the tab, all are loaded again
    const isEmpty = !rowsIn(tab, await (allRows ?? loadAll())).length
    return isEmpty ? [] : rowsIn(tab, await loadAll())
  }
  const screen: ListScreen<R> = listScreen({
    ...table,
    pages,
    tabs: {
      items: [{ code: '', label: '全部' }, ...tabs],
      counts: async () => countsOf(await (allRows ?? loadAll())),
      showsZero: true,
      // ends the search
      tapped() {
        screen.text = ''
        keyword = ''
      },
    },
    // shows all rows, unless the user has tapped another tab meanwhile
    async pull() {
      const { tab } = screen
      const rows = await loadAll()
      if (screen.tab !== tab) return
      fetched = rows
      await screen.show('')
    },
    search: find && {
      ...keywordSearch,
      async run() {
        const text = screen.text.trim()
        if (!text) return askKeyword()
        fetched = await waiting(() => find(text))
        keyword = text
        screen.turnTo('')
        await screen.restart()
      },
    },
  })
  return screen
}

interface SearchTable<R> extends Omit<ListTable<R>, 'pages' | 'tabs' | 'search'> {
  find: (variableName: string) => Promise<R[]>
  /** A pull searches again. Without this, it leaves the rows as they are. */
  pullSearches?: boolean
}
/** A screen that only searches applications or orders: it is empty until the user gives a keyword. */
export function keywordList<R>({ find, pullSearches, ...table }: SearchTable<R>): ListScreen<R> {
  /** What was searched for last. The list is renewed with it, whatever has been typed since. */
  const keyword = ref('')
  let fetched: R[] | undefined
  async function pages() {
    const rows = fetched
    fetched = undefined
    return rows ?? (keyword.value ? find(keyword.value) : [])
  }
  async function search() {
    const text = screen.text.trim()
    if (!text) return askKeyword()
    fetched = await waiting(() => find(text))
    keyword.value = text
    await screen.restart()
  }
  const screen: ListScreen<R> = listScreen({
    ...table,
    pages,
    search: { ...keywordSearch, run: search },
    pull: pullSearches ? search : async () => {},
    get empty() {
      return keyword.value ? undefined : '输入关键字，查找记录'
    },
  })
  return screen
}

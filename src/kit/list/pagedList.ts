import { reactive } from 'vue'
import { NoPosition } from '@/core/position'
import { isRenewing } from '@/core/renewal'
import { orNothing } from '@/kit/load/orNothing'

/** What a page of a list brought: its rows, and whether there are more. */
export interface Page<R> {
  rows: R[]
  more: boolean
  /** Further rows are certain, even if this page brings nothing new: they have been counted. */
  isCounted?: boolean
}
/** The server would not give the page; `refused` holds its words, and is empty where it gave none. */
export interface Refusal {
  refused: string
  /** So that `page.rows?.find(...)` may be asked of either. */
  rows?: undefined
}
/** Bare rows are a list that comes in one piece; nothing at all is a refusal without words. */
export type Brought<R> = Page<R> | R[] | Refusal | undefined

export interface ListOptions<R> {
  /** Two rows of the same key are one: the later replaces the earlier. */
  key?: (row: R) => unknown
  /** A further page takes the place of the one before, if it has any rows. */
  replaces?: boolean
  /** False while no further page is wanted. */
  goesOn?: () => boolean
  /** Set false when the screen starts the first load itself. */
  start?: boolean
  /** Told the rows each time the list has been loaded from its first page on, unless a newer load has begun. */
  renewed?: (rows: R[]) => void
}
export interface PagedListOf<R> {
  rows: R[]
  more: boolean
  loading: boolean
  /** The last page could not be had; `retry` asks for it again. */
  failed: boolean
  /** Why not, in the words of the server, or of a phone that finds no position. */
  refusal: string
  /** True when a first page has arrived, or was refused: only then is an empty list empty. */
  loaded: boolean
  /** Starts again from the first page; the rows stand until it has arrived. */
  refresh(): Promise<void>
  /** The same for another tab, day or search, under which the old rows must not stand. */
  restart(): Promise<void>
  loadMore(): Promise<void>
  /** Asks again for all pages that are shown, and puts them in place at once: the user stays where he is. */
  renew(): Promise<void>
  retry(): Promise<void>
  /**
   * Reads the pages again, first those of these `rows`, until what has come holds what is looked for: the list then stays
   * as it is. Only where it never does, the list shows it, and this returns false. Where the pages cannot be had, nothing
   * speaks against it.
   */
  stillHolds(rows: readonly R[], found: (now: R[]) => boolean): Promise<boolean>
  /** Takes rows out that the user has dealt with, without asking the server again. */
  remove(gone: (row: R) => boolean): void
}

/**
 * A list that arrives page by page; `load` asks for one, counted from 1 (see `serverPage`). The page number rises when
 * a page has arrived, so a failed one is asked for again; an answer that a newer load has overtaken is dropped.
 * `isAgain`: nobody has asked for it, so it goes by the search that has brought the shown rows. What a `refresh` is given
 * goes on to `load`.
 */
export function pagedList<R, Given = undefined>(
  load: (pageNo: number, isAgain: boolean, given?: Given) => Promise<Brought<R>>,
  options: ListOptions<R> = {},
) {
  /** Counts the loads: only the latest may show what it has brought. */
  let run = 0
  /** How many pages the shown rows came in. */
  let shownPages = 0
  /** How many rows the first page has brought: the others but the last have as many. */
  let pageLength = 1
  /** How many pages in a row have brought nothing new. After two the list ends: a server may send one page for ever. */
  let idlePages = 0
  /**
   * Rows have gone since the shown pages came. The server's further rows have moved up: the next page would skip some.
   */
  let haveMovedUp = false
  let askAgain = () => fetchPages(1, 1)
  /** Set at the moment of a `restart`: on a new day `renew` is called in the same moment, and one request will do. */
  let restarting: Promise<void> | undefined
  const list = reactive({
    rows: [],
    more: false,
    loading: false,
    failed: false,
    refusal: '',
    loaded: false,
    refresh: (given?: Given) => fetchPages(1, 1, false, given),
    restart() {
      shownPages = 0
      Object.assign(list, { rows: [], more: false, loaded: false })
      restarting = list.refresh()
      void Promise.resolve().then(() => (restarting = undefined))
      return restarting
    },
    async loadMore() {
      if (!list.more || list.loading || !(options.goesOn?.() ?? true)) return
      await fetchPages(haveMovedUp ? 1 : shownPages + 1, shownPages + 1)
    },
    renew() {
      const isAgain = isRenewing()
      const renewed = restarting ?? fetchPages(1, Math.max(1, shownPages), isAgain)
      // the list says itself that it has failed
      return isAgain ? orNothing(renewed) : renewed
    },
    retry: () => askAgain(),
    async stillHolds(rows: readonly R[], found: (now: R[]) => boolean) {
      const pages: Page<R>[] = []
      const likely = rows.map(row => Math.floor(Math.max(0, list.rows.indexOf(row)) / pageLength) + 1)
      // new rows may have pushed it on to the next page
      const all = Array.from({ length: shownPages + 1 }, (_, at) => at + 1)
      for (const pageNo of new Set([...likely, ...all])) {
        if (pages[pageNo - 2]?.more === false) break
        const page = asPage(await load(pageNo, true))
        if ('refused' in page && page.refused) return true
        pages[pageNo - 1] = 'refused' in page ? { rows: [], more: false } : page
        if (found(pages.flatMap(({ rows }) => rows))) return true
      }
      Object.assign(list, { loading: false, failed: false })
      run++
      show(1, pages)
      return false
    },
    remove(gone: (row: R) => boolean) {
      const left = list.rows.filter(row => !gone(row))
      haveMovedUp ||= left.length < list.rows.length
      list.rows = left
    },
  }) as PagedListOf<R> & { refresh(given?: Given): Promise<void> }

  async function fetchPages(first: number, last: number, isAgain = false, given?: Given) {
    const ownRun = ++run
    askAgain = () => fetchPages(first, last, isAgain)
    Object.assign(list, { loading: true, failed: false, refusal: '' })
    try {
      const pages: Page<R>[] = []
      for (let pageNo = first; pageNo <= last && pages.at(-1)?.more !== false; pageNo++) {
        const page = asPage(await load(pageNo, isAgain, given))
        if (ownRun !== run) return
        if ('refused' in page) return refuse(pageNo, page)
        pages.push(page)
      }
      show(first, pages)
    } catch (failure) {
      if (ownRun === run)
        Object.assign(list, { failed: true, refusal: failure instanceof NoPosition ? failure.reason : '' })
      throw failure
    } finally {
      if (ownRun === run) list.loading = false
    }
  }
  function show(first: number, pages: Page<R>[]) {
    const { key, replaces } = options
    const brought = pages.map(page => page.rows).filter(page => page.length)
    const earlier = first > 1 ? list.rows : []
    const rows = replaces ? (brought.at(-1) ?? earlier) : [...earlier, ...brought.flat()]
    list.rows = key ? [...new Map(rows.map(row => [key(row), row])).values()] : rows
    const isNew = first === 1 || list.rows.length > (replaces ? 0 : earlier.length)
    idlePages = isNew || pages.at(-1)!.isCounted ? 0 : idlePages + 1
    list.more = pages.at(-1)!.more && idlePages < 2
    list.loaded = true
    shownPages = first - 1 + pages.length
    if (first > 1) return
    pageLength = pages[0].rows.length || 1
    haveMovedUp = false
    options.renewed?.(list.rows)
  }
  /** Many servers refuse the first page without a word when they have no rows: that is an empty list, no failure. */
  function refuse(pageNo: number, { refused }: Refusal) {
    if (pageNo === 1) show(1, [{ rows: [], more: false }])
    list.failed = pageNo > 1 || !!refused
    list.refusal = refused
  }

  if (options.start !== false) void list.refresh()
  return list
}

const asPage = <R>(brought: Brought<R>): Page<R> | Refusal =>
  Array.isArray(brought) ? { rows: brought, more: false } : (brought ?? { refused: '' })

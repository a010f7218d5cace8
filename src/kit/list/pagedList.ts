import { reactive } from 'vue'

/** What a page of a list brought: its rows, and whether there are more. */
export interface Page<R> {
  rows: R[]
  more: boolean
}
export interface ListOptions<R> {
  /** Two rows of the same key are one: the later replaces the earlier. */
  key?: (row: R) => unknown
  /** Set false when the screen starts the first load itself. */
  start?: boolean
}

/**
 * A list that arrives page by page. `load` asks for one page and answers it, or nothing when the server refused.
 * The page number rises when a page has arrived, so a failed one is asked for again; an answer that a newer load has
 * overtaken is dropped. A list without paging is a list of one page.
 */
export function pagedList<R>(load: (pageNo: number) => Promise<Page<R> | undefined>, options: ListOptions<R> = {}) {
  let run = 0
  let next = 1
  const list = reactive({
    rows: [] as R[],
    more: false,
    loading: false,
    /** The last page could not be had; the user can ask for it again. */
    failed: false,
    /** True when a first page has arrived, or was refused: only then is an empty list empty. */
    loaded: false,
    /** Starts again from the first page; the rows stand until it has arrived. */
    async refresh() {
      next = 1
      await fetchPage()
    },
    async loadMore() {
      if (list.more && !list.loading) await fetchPage()
    },
    /** Asks again for all pages that are shown, and puts them in place at once: the user stays where he is. */
    async renew() {
      const mine = ++run
      const last = Math.max(1, next - 1)
      let rows: R[] = []
      let page: Page<R> | undefined
      list.loading = true
      try {
        for (let pageNo = 1; pageNo <= last; pageNo++) {
          page = await load(pageNo)
          if (mine !== run) return
          rows = merge(rows, page?.rows ?? [], options.key)
          next = pageNo + 1
          if (!page?.more) break
        }
        Object.assign(list, { rows, more: page?.more ?? false, loaded: true, failed: false })
      } finally {
        if (mine === run) list.loading = false
      }
    },
    /** Takes rows out that the user has dealt with, without asking the server again. */
    remove(gone: (row: R) => boolean) {
      list.rows = (list.rows as R[]).filter(row => !gone(row)) as typeof list.rows
    },
  })

  async function fetchPage() {
    const mine = ++run
    const pageNo = next
    list.loading = true
    list.failed = false
    try {
      const page = await load(pageNo)
      if (mine !== run) return
      const before = pageNo === 1 ? [] : (list.rows as R[])
      list.rows = merge(before, page?.rows ?? [], options.key) as typeof list.rows
      list.more = page?.more ?? false
      list.loaded = true
      if (page) next = pageNo + 1
    } catch (failure) {
      if (mine === run) list.failed = true
      throw failure
    } finally {
      if (mine === run) list.loading = false
    }
  }
  if (options.start !== false) void list.refresh()
  return list
}

function merge<R>(before: R[], rows: R[], key?: (row: R) => unknown) {
  if (!key) return [...before, ...rows]
  return [...new Map([...before, ...rows].map(row => [key(row), row])).values()]
}
export type PagedListOf<R> = Omit<ReturnType<typeof pagedList>, 'rows'> & { rows: R[] }

import type { Answer } from '@/core/http'
import type { Page, Refusal } from './pagedList'
import { counted, type PageRequest, serverPage } from './serverPage'

/**
 * For one list whose server has a page size of its own, whatever it is told, if anything: its first page shows the real
 * one, and no row is lost to the difference.
 */
export function serverSized<R>(told?: number) {
  const paging = told ? counted(told) : counted(1, { names: ['pageNo'] })
  let size = 0
  return async (pageNo: number, what: Omit<PageRequest<R>, 'paging'>): Promise<Page<R> | Refusal> => {
    let count = 0
    const page = await serverPage<R>(pageNo, {
      ...what,
      paging,
      took(answer, rows) {
        count = Number((answer as Answer<{ count?: number }>).t?.count)
        what.took?.(answer, rows)
      },
    })
    if ('refused' in page) return page
    if (pageNo === 1) size = page.rows.length
    return { rows: page.rows, more: page.rows.length > 0 && pageNo * size < count }
  }
}

import type { Answer } from '@/core/http'
import type { Page, Refusal } from './pagedList'
import { counted, type PageRequest, serverPage } from './serverPage'

/**
 * For a list whose server has a page size of its own, whatever size the request names (`told`), if any. The length of
 * the first page is taken for the real size: with a wrong one, rows would be left out at the end.
 */
export function serverSized<R>(told?: number) {
  // a size without a name is not sent: the 1 is only there because `counted` wants one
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

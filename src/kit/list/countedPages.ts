import { http, ok, type Params } from '@/core/http'
import type { Page } from './pagedList'

interface Options {
  method?: 'get' | 'post'
  size?: number
  /** The status that means success; null where an answer with a payload is one. */
  success?: string | null
  timeout?: number
  /** Sees each answer that succeeded. */
  took?: (answer: any) => void
  /** Sees each answer that refused; without it the list is simply empty. */
  refused?: (answer: any) => void
}
/**
 * The pages of the many lists that take `pageNo` and `pageSize` and answer `{ t: { list, count } }`, for `pagedList`.
 * The parameters are read at each request.
 */
export function countedPages<R>(url: string, params: () => Params, options: Options = {}) {
  const { method = 'post', size = 8, success = '0', timeout = 15000, took, refused } = options
  return async (pageNo: number): Promise<Page<R> | undefined> => {
    const answer = await http<{ list?: R[]; count?: number | string }>({
      method,
      url,
      params: { ...params(), pageNo, pageSize: size },
      timeout,
    })
    if (success === null ? !answer?.t : !ok(answer, success)) return refused?.(answer) as undefined
    took?.(answer)
    const rows = answer.t?.list ?? []
    return { rows, more: rows.length > 0 && pageNo * size < Number(answer.t?.count ?? 0) }
  }
}

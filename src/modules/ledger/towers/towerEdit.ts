import { isProvincial } from '@/core/context'
import { type Answer, http, jxHttp, type Params } from '@/core/http'
import type { Page } from '@/kit/list/pagedList'

/** Asks the server that keeps the towers of this deployment: the main one, or the province's maintenance cloud. */
export const towerEdit = <T = unknown>(operation: string, params: Params): Promise<Answer<T>> =>
  isProvincial()
    ? jxHttp<T>({ method: 'post', url: `/base/app/${operation}`, params, timeout: 5000 })
    : http<T>({ method: 'post', url: `/appTowerModify/${operation}`, params })

/** A page of lines or towers. The cloud answers the bare list, and says nothing of further pages. */
export async function editPage<R>(operation: string, params: Params, pageNo: number, pageSize: number) {
  const { t } = await towerEdit<R[] | { list?: R[]; count?: number }>(operation, { ...params, pageNo, pageSize })
  const { list: rows, count = 0 } = Array.isArray(t) ? { list: t } : (t ?? {})
  return rows && ({ rows, more: rows.length > 0 && pageNo * pageSize < Number(count) } satisfies Page<R>)
}
/** The search text as these servers want it; without one the request does not name it. */
export const searched = (text: string) => (text ? encodeURI(text) : undefined)

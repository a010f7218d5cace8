import { isProvincial } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { http, type Params, type Request } from '@/core/http'
import { counted, serverPage } from '@/kit/list'

/**
 * A request to the server that keeps the towers of this deployment: the main one, or the province's maintenance cloud.
 */
export const editRequest = (operation: string, params: Params): Request =>
  isProvincial()
    ? { server: 'cloud', method: 'post', url: `/base/app/${operation}`, params, timeout: 5000 }
    : { method: 'post', url: `/appTowerModify/${operation}`, params }
export const towerEdit = <T = unknown>(operation: string, params: Params) => http<T>(editRequest(operation, params))

/** A page of lines or towers. The cloud gives no count, and so no further page. */
export const editPage = <R>(operation: string, params: Params, pageNo: number, pageSize: number) =>
  serverPage<R>(pageNo, { ...editRequest(operation, params), success: null, paging: counted(pageSize) })

/** The search text as these servers want it. If it is empty, the request leaves it out. */
export const searched = (text: string) => (text ? uriText(text) : undefined)

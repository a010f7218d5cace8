import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import { fetchThenOpen, localCopy } from '@/core/downloads'
import { notice } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { counted, serverPage } from '@/kit/list'
import type { AssumedDocument, AssumedDocumentRecord, AssumedNewLine } from './assumed'

/** A construction document of a new line. */
export interface DocumentInfo extends AssumedDocument {
  /** Who gets the document next, if that is settled already: ids and names, each joined by commas. */
  nextUserId?: string
  nextUserName?: string
}
export interface DocumentRecord extends AssumedDocumentRecord {
  /** What was done; "方案签名" is a signature. */
  czlx?: string
}
export interface Reviewer {
  appssrid: string
  appssrname: string
}
interface SysUser {
  id: string
  name: string
}

/** What a request has brought, or nothing. The answers about documents have no status that would say more. */
export const brought = async <T>(url: string, params: Params) =>
  (await http<T>({ method: 'get', url, params })).t || undefined

export function newLinesPage(pageNo: number, sjlx: string, text: string) {
  const request = { method: 'get', url: '/Wjcy/findxjxlList', params: decodedTwice({ sjlx, linename: text }) } as const
  return serverPage<AssumedNewLine>(pageNo, { ...request, success: null, paging: counted(10) })
}
export function usersPage(pageNo: number, text: string) {
  const request = {
    method: 'post',
    url: '/Wjcy/getSysList',
    params: decodedTwice({ userName: text, isAll: '1' }),
  } as const
  return serverPage<SysUser>(pageNo, { ...request, success: '1', paging: counted(12) })
}

/** Opens a document in the phone's viewer; it is fetched the first time only. */
export function openDocument({ filePath, fileName }: AssumedDocument) {
  if (!filePath) return notice('没有文件')
  const fetching = () => localCopy(context.serverStaticUrl + filePath, 'Download', fileName || undefined)
  return fetchThenOpen(fetching, 'application/pdf', () => notice('打开失败'), 500)
}

import { context } from '@/core/context'
import { materialPage, storePage } from '@/domain/material/answers'
import { whileFull } from '@/kit/list'
import type { Paper } from './papers'

export const listRequest = (name: string, params?: Record<string, string | undefined>, timeout = 10_000) =>
  ({ method: 'get', url: `/Material/${name}`, params, timeout }) as const
/** A save may take the server long. Given up too early, it would leave the user in doubt: so it has a whole minute. */
export const saveRequest = (name: string, json: object) =>
  ({ method: 'post', url: `/Material/${name}`, json, timeout: 60_000 }) as const

export const ofUser = () => ({ applicant: context.user.id })
/** A page of a list of scrap applications. When the server refuses it, the list says so, without an alert. */
export const scrapPage = (pageNo: number, name: string, size: number) =>
  storePage<Paper>(pageNo, {
    ...listRequest(name, ofUser(), 5000),
    // the server calls the size of a page `pageNum`
    paging: whileFull(size, { names: ['currentPage', 'pageNum'] }),
  })
/** The inspections that concern the user: those that he has applied for, and those that he decides. */
export const inspectionPage = (pageNo: number) =>
  materialPage<Paper>(pageNo, { ...listRequest('getWzJcSq', ofUser()), method: 'post' })

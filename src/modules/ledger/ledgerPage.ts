import { context } from '@/core/context'
import type { Params } from '@/core/http'
import { type Asked, counted, type PageRequest, serverPage } from '@/kit/list'

/**
 * A page of one of the ledger's lists. All are asked for alike: by the user and the conditions, eight rows a time.
 */
export const ledgerPage = <R>(url: string, asked: Asked, params?: Params, other?: Partial<PageRequest>) =>
  serverPage<R>(asked.pageNo, {
    method: 'post',
    url,
    params: { userId: context.user.id, ...params, ...asked.conditions },
    timeout: 15_000,
    success: '0',
    paging: counted(8),
    ...other,
  })

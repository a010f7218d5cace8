import { context } from '@/core/context'
import type { Params } from '@/core/http'
import { type ListOptions, pagedList, serverPage } from '@/kit/list'
import type { DangerRecord } from './dangerRecord'
import { rememberRows, type RowsKey } from './listTies'

export interface RowsRequest {
  url: string
  params: Params
  /** Asked of the maintenance cloud. */
  cloud?: boolean
  timeout?: number
}

/** Loads danger records, which come in one answer. With `goesOn` a review of one offers the next of them. */
export function dangerPage(goesOn = false, key?: RowsKey) {
  let loads = 0
  return ({ cloud, params, ...request }: RowsRequest) => {
    const load = ++loads
    return serverPage<DangerRecord>(1, {
      method: 'get',
      server: cloud ? 'cloud' : 'main',
      ...request,
      params: { ...params, current: context.user.id },
      success: '1',
      took({ t }, rows) {
        // the rows of a load that a newer one has overtaken are not shown: no review may go on to them
        if (goesOn && t && load === loads) rememberRows(rows, key)
      },
    })
  }
}

/** The same as a list, for a screen that is more than a list: a report form with the user's own reports beside it. */
export function dangerRows(ask: () => RowsRequest, options?: ListOptions<DangerRecord>) {
  const page = dangerPage()
  return pagedList(() => page(ask()), options)
}

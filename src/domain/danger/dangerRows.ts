import { context } from '@/core/context'
import type { Params } from '@/core/http'
import { type ListOptions, pagedList } from '@/kit/list/pagedList'
import { serverPage } from '@/kit/list/serverPage'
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
  let latest: object
  return ({ cloud, params, ...what }: RowsRequest) => {
    const mine = (latest = {})
    return serverPage<DangerRecord>(1, {
      method: 'get',
      server: cloud ? 'cloud' : 'main',
      ...what,
      params: { ...params, current: context.user.id },
      success: '1',
      // what a newer load has overtaken is not shown, and must not be gone on to either
      took: ({ t }, rows) => goesOn && t && mine === latest && rememberRows(rows, key),
    })
  }
}

/** The same as a list, for a screen that has more than it: a report form, say, beside what was reported. */
export function dangerRows(ask: () => RowsRequest, options?: ListOptions<DangerRecord>) {
  const page = dangerPage()
  return pagedList(() => page(ask()), options)
}

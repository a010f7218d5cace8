import { context } from '@/core/context'
import { http, jxHttp, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { pagedList } from '@/kit/list/pagedList'
import type { DangerRecord } from './dangerRecord'
import { rememberRows } from './listTies'

export interface RowsRequest {
  url: string
  params: Params
  /** Asked of the maintenance cloud. */
  cloud?: boolean
  timeout?: number
}
interface Options {
  /** Lets a review go on to the next of these rows. */
  goesOn?: boolean
  /** Told how many rows have come. */
  counted?: (count: number) => void
  start?: boolean
}

/** Danger records for one purpose: they come in one piece, in the server's order. */
export function dangerRows(ask: () => RowsRequest, { goesOn, counted, start }: Options = {}) {
  let latest: object
  return pagedList<DangerRecord>(
    async () => {
      const mine = (latest = {})
      const { cloud, params, ...what } = ask()
      const request = { method: 'get', ...what, params: { ...params, current: context.user.id } } as const
      const answer = await (cloud ? jxHttp : http)<DangerRecord[]>(request)
      const there = ok(answer, '1') && Array.isArray(answer.t)
      const rows = there ? asList(answer.t) : []
      // what a newer load has overtaken is not shown, and must not be gone on to either
      if (mine === latest) {
        if (goesOn && there) rememberRows(rows)
        counted?.(rows.length)
      }
      return { rows, more: false }
    },
    { start },
  )
}

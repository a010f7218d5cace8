import type { Params } from '@/core/http'
import { counted, serverPage } from './serverPage'

interface Options {
  method?: 'get' | 'post'
  size?: number
  success?: string | null
  timeout?: number
  took?: (answer: any) => void
  refused?: (answer: any) => void
}
/** The older way to say `serverPage` with `counted`; it goes with its last caller. */
export function countedPages<R>(url: string, params: () => Params, { size = 8, ...options }: Options = {}) {
  const usual = { method: 'post', url, success: '0', timeout: 15000, paging: counted(size) } as const
  return (pageNo: number) => serverPage<R>(pageNo, { ...usual, params: params(), ...options })
}

import { httpBare, type Params } from '@/core/http'

/** The statistics answer bare bodies without a status, of which any member may be missing. */
export const counted = <Body>(url: string, params?: Params, timeout?: number) =>
  httpBare<Partial<Body>>({ method: 'get', url, params, timeout })

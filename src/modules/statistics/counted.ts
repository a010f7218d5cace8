import { httpBare, type Params } from '@/core/http'

/** Sends a request for statistics. Its answer has no status, and any of its members may be missing. */
export const counted = <Body>(url: string, params?: Params, timeout?: number) =>
  httpBare<Partial<Body>>({ method: 'get', url, params, timeout })

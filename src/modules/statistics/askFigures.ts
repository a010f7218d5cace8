import type { Params } from '@/core/http'
import { unrefusedBare } from '@/kit/load'

/** Sends a request for statistics. Its answer has no status, and any of its members may be missing. */
export const askFigures = <Body>(url: string, params?: Params, timeout?: number) =>
  unrefusedBare<Partial<Body>>({ method: 'get', url, params, timeout })

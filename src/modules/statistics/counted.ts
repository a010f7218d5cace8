import { showToastTop } from '@/core/feedback'
import { httpBare, type Params, refusedInWords, RequestFailed } from '@/core/http'

/** Sends a request for statistics. Its answer has no status, and any of its members may be missing. */
export async function counted<Body>(url: string, params?: Params, timeout?: number) {
  const answer = await httpBare<Partial<Body>>({ method: 'get', url, params, timeout })
  const refusal = refusedInWords(answer)
  if (!refusal) return answer
  // drawn like any answer, a refusal would say that there is nothing to count
  showToastTop(refusal)
  throw new RequestFailed(url, 200)
}

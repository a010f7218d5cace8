import { busy } from '@/core/feedback'
import { type Answer, http, type Request } from '@/core/http'

/**
 * A request that covers the screen with `text` until it is answered. It waits for a minute, as a save that is given up
 * too early may still be carried out; a mere check names a shorter time-out.
 */
export const askCovered = <T = unknown>(text: string, request: Request) =>
  busy(text, () => http<T>({ timeout: 60_000, ...request }))

/** How it went, where a server says so in a text instead of a code. */
export function outcomeOf({ t, flag }: Answer) {
  const text = typeof t === 'string' ? t : ''
  return text || flag || '服务器未返回结果'
}

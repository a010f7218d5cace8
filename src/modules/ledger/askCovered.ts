import { busy } from '@/core/feedback'
import { type Answer, http, type Request } from '@/core/http'

/**
 * Asks what a ledger screen has to wait for before it goes on. It waits longer than for a list: a save that is given up
 * early may have been carried out, and the user would send it a second time. A check that may fail names a time-out.
 */
export const held = <T = unknown>(text: string, what: Request) =>
  busy(text, 60_000, () => http<T>({ timeout: 60_000, ...what }))

/** How it went, where a server says so in a text instead of a code. */
export const outcomeOf = ({ t, flag }: Answer) => (typeof t === 'string' && t) || flag || '服务器未返回结果'

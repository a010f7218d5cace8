import { busy } from '@/core/feedback'
import { http, type Request } from '@/core/http'

/**
 * Asks what a ledger screen has to wait for before it goes on. It waits longer than for a list: a save that is given up
 * early may have been carried out, and the user would send it a second time. A check that may fail names a time-out.
 */
export const held = <T = unknown>(text: string, what: Request) =>
  busy(text, 60_000, () => http<T>({ timeout: 60_000, ...what }))

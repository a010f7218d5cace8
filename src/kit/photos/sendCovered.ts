import { busy } from '@/core/feedback'
import { sendWaiting } from '@/core/outbox'

/**
 * Sends the files of a record while the screen is covered. The user need not wait for them: the outbox has them, and the
 * rest goes up by itself. Returns how many still wait.
 */
export function sendCovered(recordId: string, text: string) {
  const stop = new AbortController()
  return busy(
    text,
    () => sendWaiting(recordId, { signal: stop.signal }),
    () => stop.abort(),
  )
}

import { busy } from '@/core/feedback'
import type { SendOptions } from '@/core/outbox'

/**
 * Sends the files of a record that is saved, while the screen is covered. The user need not wait for them: the outbox
 * has them, and the rest goes up by itself. Returns how many still wait.
 */
export function sendFollowing(draft: { sendFiles(how: SendOptions): Promise<number> }, text: string) {
  const stop = new AbortController()
  return busy(
    text,
    () => draft.sendFiles({ signal: stop.signal }),
    () => stop.abort(),
  )
}

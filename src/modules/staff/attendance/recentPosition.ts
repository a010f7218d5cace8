import { getPosition, type Position } from '@/core/position'

/** In milliseconds. A phone that is asking the user for his permission may not answer at all. */
const longestWait = 30_000
/** Indoors the phone may not find its position: the last one counts for three minutes. */
const holdsFor = 3 * 60_000

/** Returns a function that says where the user is, or has just been; nothing when the phone does not know. */
export function recentPosition() {
  let last: { position: Position; at: number } | undefined
  return async () => {
    const timeout = new Promise<undefined>(resolve => setTimeout(resolve, longestWait, undefined))
    const quiet = true // the page itself says when there is no position
    const position = await Promise.race([getPosition({ quiet }).catch(() => undefined), timeout])
    if (position) last = { position, at: performance.now() }
    return last && performance.now() - last.at < holdsFor ? last.position : undefined
  }
}

import { getPosition, NoPosition, type Position } from '@/core/position'

/** In milliseconds. A phone that is asking the user for his permission may not answer at all. */
const longestWait = 30_000
/** Indoors the phone may not find its position: the last one counts for three minutes. */
const holdsFor = 3 * 60_000

/** Where the user is, or has just been. */
export function recentPosition() {
  let last: { position: Position; at: number } | undefined
  let trouble = ''
  // by the time of day: other clocks stand still while the phone sleeps
  const known = () => (last && Date.now() - last.at < holdsFor ? last.position : undefined)
  function note(failure: unknown): undefined {
    if (failure instanceof NoPosition) trouble = failure.reason
  }
  return {
    /** Undefined when the phone has not found itself for too long. */
    known,
    /** Why the phone has not found itself. */
    trouble: () => trouble,
    /** Looks for the phone anew, and returns the position that is then known. */
    async find() {
      const at = Date.now()
      const timeout = new Promise<undefined>(resolve => setTimeout(resolve, longestWait, undefined))
      const quiet = true // the page itself says when there is no position
      trouble = '无法获取位置，请确认已开启定位'
      const position = await Promise.race([getPosition({ quiet }).catch(note), timeout])
      if (position) last = { position, at }
      return known()
    },
  }
}

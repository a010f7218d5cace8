import { isCovered } from './feedback'

/** Work whose failures are not told yet, and what the user would have been told. */
interface Untold {
  failures: (() => unknown)[]
  inBackground?: boolean
  /** The user has turned away from it: how it ends is nothing new to him, and whatever else fails is told again. */
  isLeft?: boolean
}
const heldBack = new Set<Untold>()
/** Beside work in the background, what the user himself waits for is told, also where that was held back at first. */
export function isHeldBack(tell: () => unknown, isAwaited = isCovered()) {
  const untold = [...heldBack].filter(({ inBackground }) => !inBackground || !isAwaited)
  const awaited = untold.filter(({ isLeft }) => !isLeft)
  for (const { failures } of awaited) failures.push(tell)
  if (untold.length && !awaited.length) setTimeout(tellOther, 0, untold, tell)
  return untold.length > 0
}
/** By now the work that has failed has ended: if all of it goes on, something else has. */
function tellOther(left: Untold[], tell: () => unknown) {
  if (!left.every(how => heldBack.has(how))) return
  left.forEach(how => heldBack.delete(how))
  tell()
  left.forEach(how => heldBack.add(how))
}
/**
 * Does work whose failures are not told yet: a record may have arrived though its answer got lost. The caller tells
 * what `failures` has in the end, if it still holds.
 */
export async function withoutTelling<T>(work: () => Promise<T>, how: Untold = { failures: [] }) {
  heldBack.add(how)
  try {
    return await work()
  } finally {
    heldBack.delete(how)
  }
}
let isSilent = false
/** The request that begins now is one of those that `silently` asks for. */
export const isAskedSilently = () => isSilent
/**
 * Asks for what nobody waits for, such as the choices of a form that may be opened later: no failure is ever told. This holds
 * for the requests that `ask` begins at once, not for those that follow an answer.
 */
export function silently<T>(ask: () => Promise<T>) {
  isSilent = true
  try {
    return ask()
  } finally {
    isSilent = false
  }
}
/** Tells in the screen's own words why a server has refused what is only read; not while a screen renews itself. */
export function tellRefused(say: () => unknown) {
  if (!isHeldBack(say)) void say()
}

import { backTo, currentPath, leave, setStackFollower, stack } from './screens'

/** Something lying over the screen (a picture viewer, a sheet) that the back key closes before it leaves the screen. */
const backActions: { priority: number; run: () => boolean | void }[] = []
export function onBackKey(priority: number, run: () => boolean | void) {
  const action = { priority, run }
  backActions.push(action)
  backActions.sort((a, b) => b.priority - a.priority)
  return () => void backActions.splice(backActions.indexOf(action), 1)
}
/** The back key: the topmost action that wants it, else the previous screen. Answers false when there is none. */
export function pressBack() {
  for (const { run } of backActions.slice()) if (run() !== false) return true
  if (stack.length < 2) return false
  void leave()
  return true
}

/**
 * The browser's history has one entry for each screen of the stack, so that its back key works. Changes of the stack
 * come first; `follow` then brings the history in line, one step after the other, as browsers move asynchronously.
 */
export function connectHistory() {
  // one entry more lies below the home: without it the back key would leave the app while a sheet is open there
  let depth = -1
  let following = false
  let arrived: (() => void) | undefined
  const run = Date.now()
  const mark = (at: number) => ({ depth: at, run })
  const url = () => `#${currentPath()}`
  history.replaceState(mark(depth), '', url())

  async function follow() {
    if (following) return
    following = true
    // several changes in one turn are one movement
    await Promise.resolve()
    for (let goal = stack.length - 1; depth !== goal && goal >= 0; goal = stack.length - 1) {
      if (depth > goal) {
        const there = new Promise<void>(resolve => (arrived = resolve))
        history.go(goal - depth)
        await there
        arrived = undefined
        depth = goal
      } else {
        history.pushState(mark(++depth), '', url())
      }
    }
    history.replaceState(mark(depth), '', url())
    following = false
  }
  setStackFollower(() => void follow())
  // the first screen may be open already
  void follow()

  window.addEventListener('popstate', event => {
    if (arrived) return arrived()
    const entry = event.state as Partial<ReturnType<typeof mark>> | null
    // entries of the page as it was before a reload: the user is on his way out
    if (entry?.run !== run) return history.back()
    const steps = depth - entry.depth!
    depth = entry.depth!
    // a jump over several entries (a long press on the browser's arrow) goes straight there
    if (steps > 1) backTo(Math.max(0, stack.length - 1 - steps))
    else if (steps === 1 && !pressBack()) return history.back()
    void follow()
  })
}

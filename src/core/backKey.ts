import { backTo, currentPath, leave, setStackFollower, stack } from './screens'

const backActions: { priority: number; run: () => boolean | void }[] = []
/**
 * For something that lies over the screen, such as a picture viewer: `run` closes it when the back key is pressed, and
 * returns false when there is nothing to close. The highest priority comes first. Call the returned function when the
 * key no longer matters.
 */
export function onBackKey(priority: number, run: () => boolean | void) {
  const action = { priority, run }
  backActions.push(action)
  backActions.sort((a, b) => b.priority - a.priority)
  return () => void backActions.splice(backActions.indexOf(action), 1)
}
/** The back key: closes what lies on top, else goes to the previous screen. False when there is neither. */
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
  /**
   * The place of the shown entry; the home's is 0. One more entry lies below the home's: without it the back key would
   * leave the app while a sheet is open over the home.
   */
  let depth = -1
  let isFollowing = false
  /** Set while `follow` waits for the browser to have gone back. */
  let arrived: (() => void) | undefined
  /** Tells this page's entries from those that it left before a reload. */
  const run = Date.now()
  const mark = (at: number) => ({ depth: at, run })
  const url = () => `#${currentPath()}`
  history.replaceState(mark(depth), '', url())

  async function follow() {
    if (isFollowing) return
    isFollowing = true
    // several changes in one turn are one movement
    await Promise.resolve()
    for (let goal = stack.length - 1; depth !== goal && goal >= 0; goal = stack.length - 1) {
      if (depth > goal) {
        const wentBack = new Promise<void>(resolve => (arrived = resolve))
        history.go(goal - depth)
        await wentBack
        arrived = undefined
        depth = goal
      } else {
        depth++
        history.pushState(mark(depth), '', url())
      }
    }
    history.replaceState(mark(depth), '', url())
    isFollowing = false
  }
  setStackFollower(() => void follow())
  // the first screen may be open already
  void follow()

  window.addEventListener('popstate', event => {
    if (arrived) return arrived()
    const entry = event.state as Partial<ReturnType<typeof mark>> | null
    // the user goes back beyond the first screen, to what the history had before a reload: he wants to leave
    if (entry?.run !== run) return history.back()
    const steps = depth - entry.depth!
    depth = entry.depth!
    // a jump over several entries (a long press on the browser's arrow) goes straight there
    if (steps > 1) backTo(Math.max(0, stack.length - 1 - steps))
    else if (steps === 1 && !pressBack()) return history.back()
    void follow()
  })
}

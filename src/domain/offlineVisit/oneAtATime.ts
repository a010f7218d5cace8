/** Like `once`, for work that may never end: a camera may not answer. After `freeAfter` ms it can be started again. */
export function oneAtATime<A extends unknown[]>(work: (...args: A) => Promise<unknown>, freeAfter = Infinity) {
  let running: { since: number } | undefined
  return async (...args: A) => {
    if (running && Date.now() - running.since < freeAfter) return
    const thisRun = { since: Date.now() }
    running = thisRun
    try {
      await work(...args)
    } finally {
      if (running === thisRun) running = undefined
    }
  }
}

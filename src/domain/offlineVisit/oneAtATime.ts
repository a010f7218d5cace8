/** As `once`, for work that may never end, as with a camera that does not answer: after `freeAfter` ms it can start anew. */
export function oneAtATime<A extends unknown[]>(work: (...args: A) => Promise<unknown>, freeAfter = Infinity) {
  let running: { since: number } | undefined
  return async (...args: A) => {
    if (running && Date.now() - running.since < freeAfter) return
    const own = { since: Date.now() }
    running = own
    try {
      await work(...args)
    } finally {
      if (running === own) running = undefined
    }
  }
}

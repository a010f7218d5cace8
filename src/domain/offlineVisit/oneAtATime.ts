/** As `once`, for work that may never come back: after `freeAfter` milliseconds it is not waited for any longer. */
export function oneAtATime<A extends unknown[]>(work: (...args: A) => Promise<unknown>, freeAfter = Infinity) {
  let running: { since: number } | undefined
  return async (...args: A) => {
    if (running && Date.now() - running.since < freeAfter) return
    const mine = (running = { since: Date.now() })
    try {
      await work(...args)
    } finally {
      if (running === mine) running = undefined
    }
  }
}

/**
 * Asks at once for what a later tap will need. The tap waits for that answer, and asks again if it has failed.
 *
 *     const teams = askedAhead(loadTeams) // when the screen opens
 *     const chooseTeam = async () => pick('班组', await teams(), team => team.name)
 */
export function askedAhead<T>(ask: () => Promise<T>) {
  let answer: Promise<T> | undefined
  function askOnce() {
    answer ??= ask().catch(failure => {
      answer = undefined
      throw failure
    })
    return answer
  }
  void askOnce()
  return askOnce
}

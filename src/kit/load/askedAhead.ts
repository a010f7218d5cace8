/**
 * Asks at once for what a later tap will need. The tap waits for that answer, and asks again if it has failed.
 *
 *     const teams = askedAhead(loadTeams) // when the screen opens
 *     const chooseTeam = async () => pick('班组', await teams(), one => one.name)
 */
export function askedAhead<T>(ask: () => Promise<T>) {
  let asked: Promise<T> | undefined
  function answer() {
    asked ??= ask().catch(failure => {
      asked = undefined
      throw failure
    })
    return asked
  }
  void answer()
  return answer
}

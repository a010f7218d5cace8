import { reactive } from 'vue'
import { keyOf, type NearbyTask } from './nearbyTasks'

/**
 * What this phone has done about the tasks around it. A list that was asked for before a check-in still says "not
 * begun" when it arrives, and without this book the user would be checked in again.
 */
export function taskBook() {
  const underway = reactive(new Set<string>())
  const news = new Map<string, { since: number; change: Partial<NearbyTask> }>()
  const refusals = new Map<string, string>()
  return {
    /** Its check-in or check-out is on its way, or about to be. */
    isUnderway: (task: NearbyTask) => underway.has(keyOf(task)),
    /** Does something about a task, unless something is being done about it already. */
    async act(task: NearbyTask, work: () => Promise<unknown>) {
      const key = keyOf(task)
      if (underway.has(key)) return
      underway.add(key)
      await work().finally(() => underway.delete(key))
    },
    /** Writes down what has become of a task, in each of the rows that show it. */
    note(task: NearbyTask, change: Partial<NearbyTask>, rows: readonly NearbyTask[]) {
      news.set(keyOf(task), { since: Date.now(), change })
      for (const row of [task, ...rows]) if (keyOf(row) === keyOf(task)) Object.assign(row, change)
    },
    /** A task of a list that was asked for at that time, as it is now. */
    upToDate<T extends NearbyTask>(task: T, askedAt: number) {
      const newer = news.get(keyOf(task))
      return newer && newer.since >= askedAt ? Object.assign(task, newer.change) : task
    },
    /** Every position asks again: true when the user has not been told this yet. */
    isNewRefusal(task: NearbyTask, text: string) {
      const known = refusals.get(keyOf(task)) === text
      refusals.set(keyOf(task), text)
      return !known
    },
  }
}

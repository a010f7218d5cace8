import { reactive } from 'vue'
import { keyOf, type NearbyTask } from './nearbyTasks'

/**
 * What this phone has done about the tasks around it. A list that was asked for before a check-in still says "not
 * begun" when it arrives, and without this book the user would be checked in again.
 */
export function taskBook() {
  const underway = reactive(new Set<string>())
  const changes = new Map<string, { at: number; change: Partial<NearbyTask> }>()
  const refusals = new Map<string, string>()
  return {
    /** The task's check-in or check-out is on its way, or about to be. */
    isUnderway: (task: NearbyTask) => underway.has(keyOf(task)),
    /** Does the work on a task, such as a check-in, unless another one is under way for it. */
    async act(task: NearbyTask, work: () => Promise<unknown>) {
      const key = keyOf(task)
      if (underway.has(key)) return
      underway.add(key)
      await work().finally(() => underway.delete(key))
    },
    /** Notes what has changed in a task, and shows it in its rows. */
    note(task: NearbyTask, change: Partial<NearbyTask>, rows: readonly NearbyTask[]) {
      changes.set(keyOf(task), { at: Date.now(), change })
      for (const row of [task, ...rows]) if (keyOf(row) === keyOf(task)) Object.assign(row, change)
    },
    /** Adds to a task what has changed here since its list was asked for. */
    upToDate<T extends NearbyTask>(task: T, askedAt: number) {
      const latest = changes.get(keyOf(task))
      return latest && latest.at >= askedAt ? Object.assign(task, latest.change) : task
    },
    /** True when the user has not been told this refusal yet. */
    isNewRefusal(task: NearbyTask, text: string) {
      const known = refusals.get(keyOf(task)) === text
      refusals.set(keyOf(task), text)
      return !known
    },
  }
}

import type { CheckInTarget } from '@/domain/visit/target'

/** A patrol task at a tower near the user. */
export interface NearbyTask extends CheckInTarget {
  /** Metres from the user to the tower. */
  distanceDou?: string | number
  /** The tower's own check-in distance, where it has one. */
  signDistance?: string | number
  /** "1" a task of today, "0" of an earlier day. */
  todayFlag?: string | number
  /** The check-in distance that counts for this task. */
  qiandaojuli?: string | number
  /** In range: the user can check in here. */
  canqiandao?: boolean
}

const is = (value: unknown, code: string) => String(value) === code
export const isMine = (task: NearbyTask) => is(task.ismyflag, '1')
export const isDone = (task: NearbyTask) => is(task.opstatus, '2')
/** A tower can have two tasks, so its own id does not tell them apart. */
export const keyOf = (task: NearbyTask) => String(task.workIdForDay || task.id)
const metres = (value: unknown) => (value === undefined || value === '' ? NaN : Number(value))

/**
 * Sorts the tasks of one answer: those that are shown, those in whose range the user stands, and his own open patrols
 * that have to end, because he has walked away or has begun them on an earlier day.
 */
export function readTasks<T extends NearbyTask>(tasks: T[], usualDistance?: string | number) {
  const shown: T[] = []
  const inRange: T[] = []
  const leftBehind: T[] = []
  for (const task of tasks) {
    const today = is(task.todayFlag, '1')
    task.qiandaojuli = task.signDistance || usualDistance
    const [limit, distance] = [metres(task.qiandaojuli), metres(task.distanceDou)]
    task.canqiandao = today && limit > distance
    // without a limit or a distance nobody knows whether he has walked away: a task of today then goes on
    const hasToEnd = !today || limit <= distance
    if (task.canqiandao) inRange.push(task)
    else if (hasToEnd && is(task.opstatus, '1') && isMine(task)) leftBehind.push(task)
    // the user's own tasks of an earlier day are over
    if (today || !isMine(task)) shown.push(task)
  }
  return { shown, inRange, leftBehind }
}

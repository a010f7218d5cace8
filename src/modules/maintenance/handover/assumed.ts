import type { Time } from '../sheet'

// A request and members that no real server is known to have; docs/servers/ lists them.

/** Takes the log with the members that `jjbAppForm` gives it. `status` "0" keeps it, "1" submits it. */
export const saveJjbPlanLog = (json: object) =>
  ({ method: 'post', url: '/jjbPlanLog/saveJjbPlanLog', json, timeout: 30_000, success: null }) as const

/** A row that holds nothing but a text. A dispatch and a trip have such a text among their members. */
export interface Note {
  content?: string
}
export interface AssumedLogMembers {
  /** Who has written it. */
  createName?: string
  /** Of a list's row: the day that it is about. */
  dutyDate?: Time
  /** Of the detail: the pictures of the signatures. */
  signList?: { name?: string; filePath: string }[]
}

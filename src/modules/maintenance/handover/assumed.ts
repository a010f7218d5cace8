import { http } from '@/core/http'
import type { Time } from '../sheet'

// A request and members that no real server is known to have; docs/servers/ lists them.

/** Takes the log as the form got it, with `status` "0" to keep it or "1" to submit it. */
export const saveJjbPlanLog = (json: object) =>
  http({ method: 'post', url: '/jjbPlanLog/saveJjbPlanLog', json, timeout: 30_000 })

/** A row of the lists that are mere notes, and the text of a dispatch or a trip. */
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

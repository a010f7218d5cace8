import { http, type Params } from '@/core/http'
import type { StoredFile } from '@/kit/record/storedFiles'

/**
 * Requests and members of task sheets and their cards that no server is known to have; `docs/servers/` lists them too.
 */

const saveOf = (url: string) => (json: object) =>
  ({ method: 'post', url, json, timeout: 60_000, success: '0' }) as const

// ---- signatures

/** Stores a signature for the record and place that the request names. */
export const saveSign = saveOf('/jxgl/saveSign')
/** Puts a new picture in place of a stored one. */
export const replaceSign = saveOf('/jxgl/updateSign')

// ---- sheets

/** The signatures and photos of a sheet, which only its detail brings. */
export interface SheetPictures {
  signList?: { id: string; workStatus: string; personName?: string; signPath?: string }[]
  picList?: StoredFile[]
}
/** What the server calls the kinds of record that can be corrected. */
export const businessTables = {
  sheet: 'work_task_list',
  signature: 'work_task_sign',
  card: 'work_job_control_card',
} as const
/** The choices of a list's search. */
export interface Conditions {
  unitList?: { id: string; name: string }[]
}

// ---- cards

/** A danger point of a control card, with its safety measures. */
export interface DangerPoint {
  id: string
  content?: string
  contents?: { id: string; content?: string; workJobOperationRecord?: { oflag?: string } | null }[]
}
export const getZykzkDanger = (params: Params) =>
  http<{ danger?: DangerPoint[] }>({ method: 'post', url: '/jxWorkTask/getZykzkDanger', params, timeout: 5000 })

/** Both saves carry a `uuid` of the phone's: one that is repeated after a lost answer makes no second record. */
export const xlsbkSave = saveOf('/jxWorkTask/xlsbkSave')
export const aqjdSave = saveOf('/jxWorkTask/aqjdSave')
/** An entry of a line card's `wlist`: the signature of one who was on the tower. */
export interface TowerSign {
  signPath?: string
}
/** Where a briefing carries its three signatures. */
export type BriefingSigns = Partial<Record<`${'jdr' | 'jsjdr' | 'fzr'}SignPath`, string>>

// ---- what waits for the user

export interface TodoWords {
  taskName?: string
}
/**
 * Which control cards a list shows. The server puts these texts into its SQL as they come: so they are fixed here, and
 * a user id that holds more than letters, digits, "_" and "-" gets no selection.
 */
export const cardSelections = {
  review: (userId: string) =>
    /^[\w-]+$/.test(userId)
      ? `a.reviewer_sign_path is null and a.editor_sign_path is not null and w.ticket_manager_id = '${userId}'`
      : undefined,
  editor: () => 'a.editor_sign_path is null',
  either: () => '(a.editor_sign_path is null or a.reviewer_sign_path is null)',
}

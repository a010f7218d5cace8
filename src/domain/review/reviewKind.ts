import type { Params } from '@/core/http'
import type { Library } from '@/domain/classification/classification'
import type { Classification, Part } from '@/domain/classification/riskLibrary'
import type { DangerRecord, Decided, Flow } from '@/domain/danger/dangerRecord'
import type { FiledAt } from './recordFiles'
import type { TrackingOptions } from './tracking'

/** What the reviewer writes, beside the questions that he answers. */
export interface Texts {
  opinion: string
  leftoverProblem: string
  /** The month by which what is left is to be repaired, "yyyy-MM". */
  leftoverDate?: string
  /** The record's description, while he corrects it. */
  description?: string
  /** The description that he found there when he began to correct it. */
  found?: string
}
/** One step of the review workflow: what it asks the user, and what it sends. */
export interface Step {
  title: string
  /** The dictionaries whose items answer its questions. */
  groups?: (record: DangerRecord) => string[]
  /** The questions need not be answered. */
  optional?: boolean
  /** The step needs a photo of the repair; this is said when there is none. */
  needsPhoto?: string
  /** Asks for what is left to be done, and until when. */
  leftover?: boolean
  /** What the step sends beside its choices; a member set here replaces the chosen one. */
  fields: (texts: Texts, chosen: Params) => Params
}

/** How an edition loads a record, and what may be added to it. `RecordPage.vue` draws it. */
export interface RecordKind {
  /** Returns nothing if the server has no such record; a refusal throws. `again`: the page shows the record already. */
  load: (id: string, again: boolean) => Promise<DangerRecord | undefined>
  /** The past steps; `undefined` leaves the ones that are shown. */
  history: (record: DangerRecord) => Flow[] | Promise<Flow[] | undefined>
  /** The latest step comes first. */
  latestFirst?: boolean
  /** The key of the workflow step that the record is in; "ybh" is a closed record. */
  step: (record: DangerRecord) => string | undefined
  /** The role that may decide the step, and what the action button says. */
  actor: (record: DangerRecord, step?: string) => { role?: string; deed: '审核' | '消缺' }
  /** Questions whose answers are sent under another name than usual. */
  members?: Record<string, keyof Decided>
  /** The lines in the watermark of a repair's photos. */
  mark: (record: DangerRecord) => string[]
  /** Photos of a repair come from the camera alone, not from the gallery. */
  freshOnly?: boolean
  /** No photo of a repair is taken before the phone knows its position. */
  needsPosition?: boolean
  /** Where its files are listed and deleted, if not where those of the risks are. */
  filed?: FiledAt
  tracking?: Omit<TrackingOptions, 'saved'>
  /** Tracking records carry a grade and fences. */
  marksTracking?: boolean
  /** Asks the server whether the tower carries a second circuit. */
  twinTower?: boolean
  /**
   * Who decides may also delete and add photos of the report. Everybody can share the record, and open the pages with
   * all its pictures.
   */
  corrects?: boolean
  /** How many characters can be typed. */
  longest?: { description?: number; opinion?: number; tracking?: number }
}

/** A review of risks: which steps it knows, and how it sends them. `ReviewPage.vue` draws it. */
export interface ReviewKind extends RecordKind {
  steps: Record<string, Step>
  save: string
  /** Members that this screen's server does not take. */
  omits?: readonly string[]
  /** Photos of the repair can be added at every step, not only at the repair itself. */
  reviewersAdd?: boolean
  /** The server has to be told that one of the user's to-dos is done. */
  backlog?: boolean
  library: Library
  parts: readonly Part[]
  /** The reviewer corrects the reporter's classification, in place of giving one of his own. */
  classified?: (record: DangerRecord) => Classification
}

import type { Flow } from '@/domain/danger/dangerRecord'
import { towerText, withoutPlace } from '@/domain/towers/records'
import type { StoredFile } from '@/kit/record/storedFiles'

/** A tower of a new line. */
export interface YsTower {
  id: string
  lineId?: string
  lineName?: string
  towerNo?: string
  /** Both of these, as a report that was begun at the tower is offered. */
  towerName?: string
}

/** Part type, part kind, defect parts, defect locations, point and category. Each has its label under `…str`. */
export const levels = ['sbbj', 'sdsb', 'fxlx', 'fxbx', 'sdss', 'qxlb'] as const
export type Level = (typeof levels)[number]
/** Of `fxlx` and `fxbx` there may be several, joined by commas in the order of their ticks. */
export type Classification = Record<Level | `${Level}str`, string>

export interface YsFlow extends Flow {
  /** "danger_ys_fuhe" is a re-check. */
  typeName?: string
  audiogzList?: StoredFile[]
  gzpzList?: StoredFile[]
}
/** A defect that was found while a new line is accepted. */
export interface YsDefect extends Partial<Classification> {
  id: string
  recordTower?: string
  recordLine?: string
  lineName?: string
  towerNo?: string
  /** The standard description; it begins with line and tower. */
  recordFinishRemarks?: string
  /** The number of the steel part. */
  dangerArea?: string
  defectType?: string
  defectTypeStr?: string
  /** The group that reported it: its type and name, and the stage. */
  majorType?: string
  graveRemarks?: string
  dateSilp?: string
  recordUserName?: string
  startTimeStr?: string
  isSending?: string
  isPotential?: string
  /** "0" while it is only saved. */
  onFinish?: string
  /** "3" needs no photo. */
  acceptFlag?: string
  /** The kind of the measurement that raised it. */
  guage?: string
  task?: { id?: string; name?: string; procInstId?: string }
  taskDefinitionKey?: string
  fxsbList?: StoredFile[]
  whAudioRecorderList?: StoredFile[]
  ysFlowList?: YsFlow[]
}

/** The description as lists show it: without line and tower, whose number may stand in brackets. */
export function showRemarks(defect: Pick<YsDefect, 'recordFinishRemarks' | 'lineName' | 'towerNo'>) {
  const { recordFinishRemarks: text = '', lineName = '' } = defect
  // the name of a line may have brackets of its own
  const afterBracket = text.startsWith(lineName) ? text.slice(text.indexOf(')', lineName.length) + 1) : ''
  // a bracket that ends the text holds no tower number, but a note of the user's
  return withoutPlace(afterBracket || text, towerText(defect))
}

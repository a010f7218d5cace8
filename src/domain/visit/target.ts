import { context } from '@/core/context'
import type { Params } from '@/core/http'
import type { Position } from '@/core/position'
import type { Tower } from '@/domain/towers/records'
import { leavePlan } from '@/domain/local/visitUploads'
import { keptVisit, patrolOfToday } from './keptVisit'
import type { SignInMemory } from './signIn'

/** A risk, hazard or defect that is open at a tower, as the patrol lists and pages get it. */
export interface TowerDanger {
  id: string
  /** "1" a hazard, "2" a defect, else a risk. */
  dangerRecordType?: string | number
  dangerousTypeName?: string
  recordRemarks?: string
  startTime?: string
}
/** A quick note that waits to be handled. It goes to its form whole. */
export interface PendingNote {
  id: string
  qtRemarks?: string
}

/**
 * The tower a lineman is about to patrol, as the list that opens the page delivers it. The page works on this record
 * for the whole visit, so that the list finds the new state in it. (`qiandao` is the check-in at a tower, `qiantui`
 * the check-out, `xunshi` the patrol.)
 */
export interface CheckInTarget extends Tower, SignInMemory {
  /** The user's patrol record here; absent before the check-in. */
  opId?: string
  /** "-1" not started, "1" in progress, "2" finished. */
  opstatus?: string | number
  /** "1" professional patrol, "2" special patrol. */
  major?: string | number
  /** The kind of patrol, as in `major`, that a list of nearby towers was showing. */
  richang_type?: string | number
  /** "1": opened outside the patrol lists (a map, a query), which makes it a special patrol. */
  fromOthers?: string
  /** 1 a tower of a dispatched task. */
  taskFlag?: string | number
  /** The task of the day that the patrol belongs to. */
  workIdForDay?: string
  workContent?: string
  /** "2" a supervision patrol. */
  jianchaxunshi?: string
  intime?: string
  opobjid?: string
  towerId?: string
  /** "1": a remark is asked for before the check-out. */
  needRemarks?: string
  /** The list has brought the tower's open dangers in `dangers`. */
  notQueryDanger?: boolean
  dangers?: TowerDanger[]
  /** "1": the running patrol is the user's; else `opusername` says whose it is. */
  ismyflag?: string | number
  opusername?: string
  /** 1 once a report has been opened from the patrol. */
  isXunShiFlag?: number
  /** The unit of the last single photo. No screen here reads it: it is for whoever else is given this record. */
  pztype?: string
  scribblings?: PendingNote[]
}

/** The user's patrol here is over. A row without a record was finished by a colleague: the user can still patrol. */
export const isFinished = ({ opId, opstatus }: CheckInTarget) => !!opId && String(opstatus) === '2'

/** A colleague's patrol runs here: the user only looks at it. */
export const isColleagues = ({ opId, ismyflag }: CheckInTarget) => !!opId && String(ismyflag) === '0'

/** A tower or a channel in a list of what is to be patrolled. */
export interface PatrolEntry extends CheckInTarget {
  /** "2" a channel, else a tower. */
  objType?: string | number
  /** The name of a channel, where the list does not have it in `towerName`. */
  name?: string
  /** "-1" a daily patrol, "4" a special one, else a planned one. */
  workType?: string | number
  /** Where some lists keep the tower's place. */
  basCTower?: Pick<Tower, 'latitudeBaidu' | 'longitudeBaidu'>
}

/** A file of a patrol record on the server. */
export interface RecordFile {
  fileid: string
  /** "0" the check-in, "1" a photo, "2" a clip. */
  filetype: string | number
  filepath: string
  /** The cover of a clip. */
  fenmianPath?: string
}
/** Place, time and files of a patrol, as the server keeps them. */
export interface StoredRecord {
  inXxdz?: string
  intime?: string
  fileList?: RecordFile[]
}

/** A position with its address, under the names that all patrol requests share. */
export const placeFields = (at: Position): Params => ({
  addr: at.addr,
  province: at.province,
  city: at.city,
  district: at.district,
  time: at.time,
  latitudeGps: at.latitude,
  longitudeGps: at.lontitude,
  latitudeGb: at.googlewd,
  longitudeGb: at.googlejd,
  latitudeBaidu: at.baiduwd,
  longitudeBaidu: at.baidujd,
})
/** The user, under the names of the tower requests. */
export const userFields = (): Params => ({
  userid: context.user.id,
  groupid: context.user.office?.id,
  username: context.user.empName,
})

/** The kind of patrol that a tower was opened for. */
export const majorOf = (tower: CheckInTarget) => (tower.fromOthers === '1' ? 2 : tower.richang_type)

/**
 * A patrol counts for the plan or task that it was begun for, also where it is ended from another list: the home's knows of
 * none, and in that of the tasks the tower stands for its task.
 */
export const planOf = ({ workIdForDay, opId }: CheckInTarget) =>
  (opId && keptVisit(opId).read().dayTaskId) || workIdForDay || ''

/** What a check-in at a tower tells the server. */
export const signInFields = (tower: CheckInTarget, at: Position): Params => ({
  type: 'qiandao',
  major: '1',
  ...placeFields(at),
  altitude: at.altitude ?? '',
  opobjid: tower.id,
  towerName: tower.towerName,
  ...userFields(),
  opType: tower.taskFlag ?? 0,
  workContent: tower.workContent ?? '',
  dayTaskId: tower.workIdForDay ?? '',
})
/** The same for the check-out of the user's patrol there. */
export const signOutFields = (tower: CheckInTarget, at: Position): Params => ({
  type: 'qiantui',
  major: '1',
  ...placeFields(at),
  opobjid: tower.id,
  towerName: tower.towerName,
  ...userFields(),
  opid: tower.opId,
  opType: tower.taskFlag,
  dayTaskId: planOf(tower),
})
/**
 * For a check-out that goes out with this remark, and, without one, for its answer: between the two nobody knows whether the
 * tower is patrolled. Without signal the user might patrol it once more, or report anew what he has remarked.
 */
export function noteCheckOut(tower: CheckInTarget, sentRemark?: string) {
  keptVisit(tower.opId!).change({ sentRemark })
  const today = patrolOfToday(tower.id, planOf(tower))
  // without signal it has not gone out
  if (context.internetStatus === false || isSpotVisit(tower) || today.read().ended === true) return
  if (sentRemark === undefined) today.forget()
  else today.change({ ended: 'sent' })
}
/** Spot photos are no patrol of the tower. */
const isSpotVisit = (tower: CheckInTarget) => String(tower.major ?? majorOf(tower)) === '2'
/** For a check-out that the server has: what the phone has kept for it goes, and the tower is patrolled for today. */
export function noteEnd(tower: CheckInTarget) {
  const plan = planOf(tower)
  keptVisit(tower.opId!).forget()
  if (isSpotVisit(tower)) return
  patrolOfToday(tower.id, plan).change({ ended: true })
  // the server has the patrol: a phone that cannot write now only lists the tower once more
  if (plan) leavePlan(plan, tower.id).catch(() => {})
}

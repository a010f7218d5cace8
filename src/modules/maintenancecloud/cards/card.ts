import type { PointTexts, TrainerSignature, WorkContent } from './assumed'

/** The `safetyType` of a work safety control card: for a single team, or for several. */
export const safetyTypes = { single: '1', several: '2' } as const

export interface Person {
  userId: string
  userName?: string
}
/** A trainee or a worker; `sign64Url` was drawn on this phone, `signUrl` lies on the server. */
export interface Signer extends Person {
  sign64Url?: string
  signUrl?: string
}
export interface Team {
  bzCyTeamId: string
  teamName: string
}
export interface Measure {
  id: string
  riskTypeName?: string
  safetyMeasure?: string
}
interface TrainingPoint extends PointTexts {
  sortOrder?: number
  checkWay?: string
}
export interface Risk {
  safetyType: string
  /** The measure's id. */
  safetyId: string
  safetyName?: string
  keepMeasures?: string
  personChargeId?: string
  personChargeName?: string
  groupTeamList?: Team[]
  shiftGroup?: string
}
export interface Division extends WorkContent {
  safetyType?: string
  workTeamNames?: string
  workUserIds?: string
  workUserNames?: string
  startTime?: string
  endTime?: string
  startTimeStr?: string
  endTimeStr?: string
}
/** The people of a row: their ids and names stand in two texts, in the same order. */
export function workersOf({ workUserIds = '', workUserNames = '' }: Division): Person[] {
  const names = workUserNames.split(',')
  return workUserIds.split(',').flatMap((userId, at) => (userId ? { userId, userName: names[at] } : []))
}
export const asWorkers = (people: Person[]) => ({
  workUserIds: people.map(person => person.userId).join(','),
  workUserNames: people.map(person => person.userName).join(','),
})
/** The row without those of its people who are not among the task's any more. */
export function withoutGone(row: Division, staff: readonly Person[]): Division {
  const workers = workersOf(row)
  const stayed = workers.filter(({ userId }) => staff.some(person => person.userId === userId))
  return stayed.length < workers.length ? { ...row, ...asWorkers(stayed) } : row
}
export interface TaskPeople {
  teamUserList?: Signer[]
  teamNameList?: Team[]
  workContentList?: WorkContent[]
}

interface TrainingMembers extends TrainerSignature {
  trainingCardNumber?: string
  groupTaskCode?: string
  trainingTeam?: string
  trainingLeader?: string
  trainingLeaderName?: string
  auditUserId?: string
  auditUserName?: string
  trainingUserNames?: string
  trainingUserList?: Signer[]
  trainingContentList?: TrainingPoint[]
  dictWayList?: { dictLabel: string }[]
}
export type RiskList =
  'riskAnalysisList' | 'otherTeamList' | 'dangerRiskList' | 'crossFitRiskList' | 'gapTransferRiskList'
interface SafetyMembers extends Partial<Record<RiskList, Risk[]>> {
  safetyCardNumber?: string
  /** One of `safetyTypes`. */
  safetyType?: string
  jxType?: string
  workName?: string
  workTicketNumber?: string
  workLeader?: string
  workLeaderName?: string
  teamLeader?: string
  teamLeaderName?: string
  workTeam?: string
  startTime?: string
  endTime?: string
  safetyUserList?: Signer[]
  personnelDivisionList?: Division[]
  teamLeader64Sign?: string
  workLeader64Sign?: string
  workLeaderSignDate?: string
}
/** A training card or a work safety control card: each has the members of its kind. */
export interface Card extends TrainingMembers, SafetyMembers {
  id?: string
  status?: string
  groupTaskId?: string
  deptId?: string
  deptName?: string
  lineId?: string
  lineName?: string
  writeDate?: string
  auditUser64Sign?: string
}

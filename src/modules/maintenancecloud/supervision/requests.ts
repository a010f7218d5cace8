export interface CardType {
  dictLabel: string
  dictValue: string
}
export interface CheckItem {
  /** Its text. */
  content?: string
  workTicket?: string
  checked?: boolean
  /** "1" passed, "0" not. */
  checkResult?: string
}
export interface CheckProject {
  projectName?: string
  jdContentList?: CheckItem[]
}

/** Says that a supervisor was at a work site, and what he found there. */
export interface Card {
  id?: string
  jdkType?: string
  jdkTypeName?: string
  jdkNumber?: string
  /** "1" signed by the checker, "2" by the work leader too. */
  jdStatus?: string
  dwCheckUserName?: string
  checkDateStr?: string
  groupTaskId?: string
  groupTaskName?: string
  riskLevel?: string
  riskLevelName?: string
  workLeader?: string
  workLeaderName?: string
  workTeam?: string
  workTeamUserNums?: number | string
  lineId?: string
  lineName?: string
  longitude?: number | string
  latitude?: number | string
  workingPlace?: string
  dgwProjectList?: CheckProject[]
  checkedAll?: boolean
  /** "1" all passed, "2" some, "0" none. */
  checkResult?: string
  checkResultName?: string
  signDgwUrl?: string
  dwCheckUserSign?: string
  dwSignDateStr?: string
  workLeaderSign?: string
  workLeaderSignDateStr?: string
}

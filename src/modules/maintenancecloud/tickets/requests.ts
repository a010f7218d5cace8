import type { Shown } from '../assumed'

/** A member of a crew. He signs on the phone of whoever has the paper open. */
export interface MemberRow {
  id: string
  userName?: string
  oneTicketId?: string
  groupTaskId?: string
  sign64Url?: string | null
  signDateStr?: string | null
}

export interface Ticket extends Shown {
  id: string
  /** "1" of the first kind, "3" of the second, "2" for live-line work. */
  jxType?: string
  ticketCode: string
  ticketStatus: string
  workLeader?: string
  permitUser?: string
  proInfoId?: string
  kpWorkLeaderSign?: string | null
  kpPermitUserSign?: string | null
  zjWorkLeaderSign?: string | null
  zjPermitUserSign?: string | null
  teamUsersList?: MemberRow[]
  finishJdxSplit?: string
  finishSplitNums?: string
  actualStartTime?: string | number | null
  actualEndTime?: string | number | null
  jxDlqMs?: string
  specialGuardian?: string
  specialContent?: string
  finishOtherMatters?: string
}

/** One group's share of a ticket. */
export interface GroupTask extends Shown {
  id: string
  ticketCode: string
  serialNumber?: string
  taskStatus: string
  workLeader?: string
  teamLeader?: string
  qfWorkLeaderSign?: string | null
  teamLeaderSign?: string | null
  xkWorkLeaderSign?: string | null
  companyId?: string
  taskStation?: string
  deptId?: string
  jxDeptName?: string
  teamUsersList?: MemberRow[]
}

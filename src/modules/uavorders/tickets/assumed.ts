/** What no server is known to speak; `docs/servers/` lists it. */

/** The `actFlag` of a refusal; only "yes" is known. */
export const refusedFlag = 'no'

/** One decision on a ticket, under the names that it was posted with. */
interface AssumedIssue {
  actTaskDefKey?: string
  userName?: string
  actComment?: string
  createDate?: string
}
/**
 * What a ticket and its row show, as far as they have it. What earlier nodes have posted goes out again with each
 * decision, and after a lost answer `issueList` tells who has decided.
 */
export interface AssumedTicketMembers {
  ticketCode?: string
  jobCode?: string
  lineName?: string
  workContent?: string
  workLeaderName?: string
  planStartDate?: string
  planEndDate?: string
  safetyMeasures?: string
  /** The oldest first. */
  issueList?: AssumedIssue[]
  // what earlier nodes have posted
  premitMode?: string
  permitUser?: string
  permitTimeStr?: string
  actualStartStr?: string
  finishTimeStr?: string
  reportDateStr?: string
  reportMethod?: string
  systemState?: string
  specialGuardian?: string
  guardianContent?: string
  otherMatters?: string
  teamMembers?: string
  remarks?: string
}

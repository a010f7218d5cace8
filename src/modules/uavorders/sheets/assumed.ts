/** What no server is known to speak; `docs/servers/` lists it. */

/** How the lines of one job ticket are asked for, beside the page and the search. */
export const ofJob = (jobCode: string) => ({ jobCode })
export const linesAPage = 12

/** Members that are shown where the server sends them. */
export interface AssumedNames {
  jobCode?: string
  lineName?: string
  towerNo?: string
  workContent?: string
}
/** The signature of a listed sheet, under the names that it was saved with. */
export interface AssumedSignature {
  uavRecordIssue?: { picPath?: string; picName?: string }
}
export interface AssumedDailyPlan extends AssumedNames {
  planName?: string
  planDate?: string
  workLeaderName?: string
}

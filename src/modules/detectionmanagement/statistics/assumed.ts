/** The members of the statistics' rows that no server is known to send. What does not come is not shown. */

/** What a completion rate is of, and how many tasks are done and in progress. Without its id a row leads nowhere. */
export interface AssumedRate {
  kpiId?: string
  kpiName?: string
  lineId?: string
  lineName?: string
  ywc?: number | string
  wwc?: number | string
}
/** What a listed task has beside the members of an executor's own. */
export interface AssumedTask {
  executiverName?: string
  dispatcheDateStr?: string
}
/** "1" is taken to leave the latest record of each tower. */
export const onlyLatest = [{ value: '1', label: '最新记录' }]

/** The members of the statistics' rows that no server is known to send. What does not come is not shown. */

/**
 * The kind of detection or the line that a row counts, and how many of its tasks are done (ywc) and in progress (wwc).
 */
export interface AssumedRate {
  kpiId?: string
  kpiName?: string
  lineId?: string
  lineName?: string
  ywc?: number | string
  wwc?: number | string
}
/** What a task has here, and not in the list of its executor. */
export interface AssumedTask {
  executiverName?: string
  dispatcheDateStr?: string
}
/** "1" is assumed to list only the latest record of each tower. */
export const onlyLatest = [{ value: '1', label: '最新记录' }]

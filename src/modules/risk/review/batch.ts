import { alert, notice } from '@/core/feedback'
import { asList } from '@/core/locals'
import type { StateName } from '@/core/screens'
import { awaitsRepair, type DangerRecord, stepInForm, stepOf } from '@/domain/danger/dangerRecord'
import { dangerPage, type RowsRequest } from '@/domain/danger/dangerRows'

/** The screens that decide several records at once. */
export type BatchState = 'batchShenhe' | 'batchShenheUpgrades'
/** What the screen that decides all marked records is opened with. */
export interface BatchParams {
  /** The ids of the records, a comma behind each. */
  item: string
  /** 1 reviews what has been repaired, else what was reported. */
  type: 1 | 2 | '1' | '2'
  /** The list to return to. */
  page: StateName
  /** Without it nothing tells which records these are, and whether they still wait: none is decided. */
  marked?: Marked
}
/** The records as they were marked, and the request that lists them. */
export interface Marked {
  records: readonly DangerRecord[]
  list: RowsRequest
}

/**
 * Whether the record has been repaired. The reviewer then decides on the repair, with other questions than on a report: a
 * batch has one kind or the other.
 */
export const isRepaired = (record: DangerRecord) => stepOf(record) === 'fxbhsh_simple' || stepInForm(record) === 'xqes'

export const batchIds = (records: readonly DangerRecord[]) => records.map(({ id }) => `${id},`).join('')

const isAtSameStep = (record: DangerRecord, other: DangerRecord) =>
  stepOf(record) === stepOf(other) && stepInForm(record) === stepInForm(other)
/** The photos of its repair. One that was refused and done anew has others. */
export const repairOf = ({ gzpzList }: DangerRecord) =>
  asList(gzpzList)
    .map(({ id }) => id)
    .sort()
/**
 * Whether two rows show the same repair. A repair that was refused and done anew stands at the same step, but nobody has
 * looked at it yet. While it is being done, its photos come and go.
 */
const hasSameRepair = (record: DangerRecord, other: DangerRecord) =>
  awaitsRepair(record) || repairOf(record).join() === repairOf(other).join()
/**
 * The marked records that still wait for the step at which they were marked; nothing where the server refuses to say. A
 * batch does not name its step: if a colleague has taken it meanwhile, the batch would decide the next step, unseen.
 */
export async function stillMarked({ records, list }: Marked) {
  // the whole list: among its first ten rows a marked one is missing as soon as others have come before it
  const params = { ...list.params, pageNo: undefined, pageSize: undefined }
  const page = await dangerPage()({ ...list, params })
  if ('refused' in page) return undefined
  return records.filter(record =>
    page.rows.some(row => row.id === record.id && isAtSameStep(row, record) && hasSameRepair(row, record)),
  )
}
/** Says how many of the marked records were left out of a batch. */
export function tellLeftOut(leftOut: number) {
  if (leftOut) void alert('批量处理', `有${leftOut}条记录已被处理或更新，本次未提交。`)
}

/** Said of a row that cannot join those that are marked. */
export const atAnotherStep = '请先选择同一状态的数据...'
/** What the ticks of all these lists have in common. */
export const batchTicks = {
  // a record that has been decided meanwhile may come back for its next step, which nobody has ticked
  key: (record: DangerRecord) => [record.id, stepOf(record), stepInForm(record)].join(),
  none: () => notice('请选择所需审核的记录...'),
}

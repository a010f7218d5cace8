import { notice } from '@/core/feedback'
import type { StateName } from '@/core/screens'
import type { DangerRecord } from './dangerRecord'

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
}

export const batchIds = (records: readonly DangerRecord[]) => records.map(({ id }) => `${id},`).join('')
/** What the ticks of all these lists have in common. */
export const batchTicks = { key: ({ id }: DangerRecord) => id, none: () => notice('请选择所需审核的记录...') }

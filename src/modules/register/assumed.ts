import type { DictItem } from '@/core/helpers'

// What no real server is known to speak; docs/servers.md lists it.

/** The decision on a defect, made like that on a hazard. */
export const shenheDefect = 'shenheDefect'
/** Of the results only "0" is known, which wants a reason. */
export const reviewResults: DictItem[] = [
  { value: '1', label: '通过' },
  { value: '0', label: '退回' },
]
/** Where a hazard is known from, in the codes of the ways in which a defect is found. */
export const sources: DictItem[] = [
  { value: '1', label: '机巡' },
  { value: '2', label: '人巡' },
  { value: '3', label: '图像识别' },
]

/** Shown where they come. */
export interface AssumedMembers {
  foundUserName?: string
  createDate?: string
  /** What the last reviewer wrote. */
  reviewComment?: string
}

import type { DictItem } from '@/core/helpers'

// What no real server is known to speak; docs/servers/ lists it.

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

/** Whether a patrol has found its hazard gone. */
export const eliminated: DictItem[] = [
  { value: '1', label: '是' },
  { value: '0', label: '否' },
]
/** What a work task is shown by, where it comes. */
export interface AssumedTaskMembers {
  taskName?: string
  workContent?: string
}

/** Shown where they come. */
export interface AssumedMembers {
  /** Known of the open defects that a maintenance crew is given. */
  foundUserName?: string
  foundDateStr?: string
  /** What the last reviewer wrote. */
  reviewComment?: string
}

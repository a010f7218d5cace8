import type { DictItem } from '@/core/dicts'

// What no real server is known to speak; docs/servers/ lists it.

/** The request that decides on a defect. Its name follows `shenheHazard`, which decides on a hazard. */
export const shenheDefect = 'shenheDefect'
/** Only "0" is known: it rejects a record, and needs a comment. */
export const reviewResults: DictItem[] = [
  { value: '1', label: '通过' },
  { value: '0', label: '退回' },
]
/** How a hazard was found, in the codes that defects have for it. */
export const sources: DictItem[] = [
  { value: '1', label: '机巡' },
  { value: '2', label: '人巡' },
  { value: '3', label: '图像识别' },
]

/** Whether the hazard was gone when a patrol looked at it. */
export const eliminated: DictItem[] = [
  { value: '1', label: '是' },
  { value: '0', label: '否' },
]
/** The name and the work of a task, shown where the server sends them. */
export interface AssumedTaskMembers {
  taskName?: string
  workContent?: string
}

/** Shown where the server sends them. */
export interface AssumedMembers {
  /** Who reported it and when, named as in the list of open defects that maintenance crews get. */
  foundUserName?: string
  foundDateStr?: string
  /** What the last reviewer wrote. */
  reviewComment?: string
}

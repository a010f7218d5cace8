import type { DictItem } from '@/core/dicts'

// What no server is known to speak; docs/servers/ lists it.

/** An entry of one of the service's lists of choices, by whichever of these members it is named. */
export interface ServerChoice {
  id?: string
  value?: string
  label?: string
  name?: string
}
export const choiceOf = ({ id, value, label, name }: ServerChoice): DictItem => ({
  value: value ?? id ?? '',
  label: label ?? name ?? value ?? '',
})

/** What becomes of an application: it is kept for later, or goes to its approver. */
export const saveType = { kept: '0', submitted: '1' } as const
/** An approver's decision. */
export const results = { passed: '1', returned: '2' } as const

export type Kind = 'device' | 'consumable'
/** Which of the two a row of a shared list is about. */
export const kindOf = ({ orderFlag }: { orderFlag?: string | number }): Kind | undefined =>
  (({ 1: 'device', 2: 'consumable' }) as const)[String(orderFlag)]
/** A tab asks for the rows of its statuses. */
export const orderStatus = (codes: readonly string[]) => codes.join(',')

/** The purposes for which devices are requested. */
export const applyTypes = [
  { value: '1', label: '日常作业' },
  { value: '2', label: '应急抢修' },
  { value: '3', label: '培训演练' },
]
export const decisions = [
  { value: results.passed, label: '通过' },
  { value: results.returned, label: '退回' },
]

/** A stored photo or document, as a record lists it. */
export type StoredPaper = string | { fileName?: string; filePath?: string }

import { context } from '@/core/context'
import { locals, storedList } from '@/core/locals'
import { onShown } from '@/core/screens'
import type { DangerRecord } from './dangerRecord'

declare module '@/core/locals' {
  interface Stored {
    nextList: DangerRecord[]
  }
}

/**
 * What ties a review to the list it was opened from: a decided record leaves that list without the list asking the
 * server again, and the record behind it is offered next. The list set up last is the one that is told.
 */
type Remover = `del_${string}`
/** The lists that a review can take a record out of, by the value of their generation's selector. */
const removers = {
  deleteItem_type: {
    1: 'del_daibanfordanger',
    2: 'del_defectsReportList',
    3: 'del_defectsShenHe',
    4: 'del_recordShenHe',
    5: 'del_daiBanForDanger2',
    6: 'del_daiBanForDanger3',
  },
  deleteUpgradesItem_type: {
    1: 'del_daibanfordangerUpgrades',
    2: 'del_defectsUpgradesReportList',
    3: 'del_defectsUpgradesShenHe',
    4: 'del_recordUpgradesShenHe',
    5: 'del_daibanfordangerUpgrades2',
    6: 'del_daibanfordangerUpgrades3',
    8: 'del_recordTask',
  },
} satisfies Record<string, Record<number, Remover>>
export type Selector = keyof typeof removers
/** A list's own place in the table above. */
export type Tie = { [S in Selector]: readonly [S, keyof (typeof removers)[S]] }[Selector]

declare module '@/core/context' {
  interface Context {
    deleteItem_type?: number
    deleteUpgradesItem_type?: number
    [remover: Remover]: ((id: string) => void) | undefined
  }
}
const nameOf = (selector: Selector, value = 0) => (removers[selector] as Record<number, Remover | undefined>)[value]

/** A list lets reviews take records out of it, for as long as no other list is opened. */
export function tieList([selector, value]: Tie, remove: (id: string) => void) {
  const tie = () => {
    context[selector] = value
    context[nameOf(selector, value)!] = remove
  }
  tie()
  onShown(tie)
}
/** Takes a decided record out of the list set up last, when it is one of those that this review serves. */
export function takeFromList(selector: Selector, serves: readonly number[], id: string) {
  const value = context[selector]
  const name = nameOf(selector, value)
  if (name && serves.includes(value!)) context[name]?.(id)
}

const key = 'nextList'
export function rememberRows(rows: DangerRecord[]) {
  try {
    locals.setObject(key, rows)
  } catch {
    // the phone's store is full: that costs the offer of the next record, not the list
    locals.remove(key)
  }
}
/** The record behind this one in the list loaded last: 0 behind the last, nothing when it is not in that list. */
export const nextOf = (id: string): string | number | undefined =>
  storedList(key).find(row => String(row.id) === String(id))?.nextId

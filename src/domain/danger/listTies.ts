import { onLogout } from '@/core/context'
import { locals, storedList } from '@/core/locals'
import type { DangerRecord } from './dangerRecord'

declare module '@/core/locals' {
  interface Stored {
    nextList: DangerRecord[]
  }
}

/** The rows of the list of reviews that was loaded last: a review goes on from one of them to the next. */
const key = 'nextList'
onLogout(() => locals.remove(key))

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

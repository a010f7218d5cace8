import { locals, storedList } from '@/core/locals'
import type { DangerRecord } from './dangerRecord'

declare module '@/core/locals' {
  interface Stored {
    nextList: DangerRecord[]
    nextListYJ: DangerRecord[]
    nextYJList: DangerRecord[]
  }
}

/**
 * The rows of the list that was loaded last: a review goes on from one of them to the next. The O&M edition has the last two,
 * and the very last is for its workflow review list (`recordShenHeYJ`) alone.
 */
export type RowsKey = 'nextList' | 'nextListYJ' | 'nextYJList'

export function rememberRows(rows: DangerRecord[], key: RowsKey = 'nextList') {
  try {
    locals.setObject(key, rows)
  } catch {
    // the phone's store is full: that costs the offer of the next record, not the list
    locals.remove(key)
  }
}
/** The id of the record after this one in the list loaded last: 0 after the last one, nothing for an unknown `id`. */
export const nextOf = (id: string, key: RowsKey = 'nextList'): string | number | undefined =>
  storedList(key).find(row => String(row.id) === String(id))?.nextId

import { reactive } from 'vue'
import { busy, confirm, notice } from '@/core/feedback'
import { back } from '@/core/screens'
import { nextOf, type RowsKey } from '@/domain/danger/listTies'

export interface WalkOptions {
  /** The title of the question whether to go on. */
  title: () => string
  /** Loads a record in place of the one that is shown; false when there is no such record. */
  show: (id: string) => Promise<unknown>
}

/** Leads a review from one record of its list to the next; `last` is said when there is none. */
export function recordWalk({ title, show }: WalkOptions, key: RowsKey = 'nextList', last = '已是最后一条...') {
  /** Shows a record of the list. If the server no longer has it, the next tap leads to the record after it. */
  async function showListed(id: string) {
    if ((await show(id)) === false) walk.at(id)
  }
  const walk = reactive({
    /** The id of the next record; 0 after the last, nothing for a record that the list does not have. */
    nextId: undefined as string | number | undefined,
    /** Notes which record is shown. */
    at(id: string) {
      walk.nextId = nextOf(id, key)
    },
    /** Shows the next record in place of this one. When there is none, a decision (`type` 1) leads back to the list. */
    async nextShenHe(type?: 1): Promise<unknown> {
      if (Number(walk.nextId) !== 0) return busy('加载中', () => showListed(String(walk.nextId)))
      if (type) back()
      await notice(last)
    },
    /** After a decision: on to the next record, or back. */
    async goOn(): Promise<unknown> {
      if (walk.nextId !== undefined && (await confirm(title(), '下一条', { cancel: '返回' }))) return walk.nextShenHe(1)
      back()
    },
  })
  return walk
}

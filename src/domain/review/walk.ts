import { reactive } from 'vue'
import { busy, confirm, notice } from '@/core/feedback'
import { back } from '@/core/screens'
import { nextOf, type RowsKey } from '@/domain/danger/listTies'

export interface WalkOptions {
  /** The screen's own, over the question. */
  title: string
  /** Loads a record in place of the one that is shown. */
  show: (id: string) => Promise<unknown>
}

/** The way of a review from one record of its list to the next; `last` is said when there is none. */
export function recordWalk({ title, show }: WalkOptions, key: RowsKey = 'nextList', last = '已是最后一条...') {
  const walk = reactive({
    /** The record behind this one: 0 behind the last, nothing when the list does not know this one. */
    nextId: undefined as string | number | undefined,
    /** Told of each record that is shown. */
    at: (id: string): void => void (walk.nextId = nextOf(id, key)),
    /** Shows the next record in place of this one. After the last, a decision leads back to the list. */
    async nextShenHe(type?: 1): Promise<unknown> {
      if (Number(walk.nextId) !== 0) return busy('加载中', 60_000, () => show(String(walk.nextId)))
      if (type) back()
      await notice(last)
    },
    /** After a decision: on to the next record, or back. */
    async goOn(): Promise<unknown> {
      if (walk.nextId !== undefined && (await confirm(title, '下一条', { cancel: '返回' }))) return walk.nextShenHe(1)
      back()
    },
  })
  return walk
}

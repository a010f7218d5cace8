import { reactive } from 'vue'
import { draftsNamed } from '@/kit/draft/keptDraft'
import type { recordDraft } from '@/kit/draft/recordDraft'
import { keepsFirst } from '@/kit/form/keepsFirst'

interface Tower {
  id: string
}
type Draft<F extends object> = Pick<
  ReturnType<typeof recordDraft<F>>,
  'form' | 'photos' | 'open' | 'beginNext' | 'resumed'
>
interface Options<T> {
  /** How the names of the drafts begin. */
  start: string
  /**
   * Whether a draft can wait like that, by the rest of its name. One that was begun from a photo or a detection is found
   * there again.
   */
  waits: (rest: string) => boolean
  /** The name of the draft that the form begins with, and that of the reports after it. */
  name: string
  next?: string
  /** The tower at which this form is opened. */
  openedAt?: T
  label: (tower: T) => string
}
/**
 * A begun report lies on the phone under the tower at which its form was opened. A form that is opened otherwise names
 * the reports that wait there, and goes on with them: else the user would write them again. `BegunReports.vue` draws
 * this.
 */
export function begunReports<T extends Tower, F extends { tower?: T }>(draft: Draft<F>, options: Options<T>) {
  const { start, name, next = name, openedAt, label } = options
  const waits = (draftName: string) => options.waits(draftName.slice(start.length))
  if (waits(name)) keepsFirst(draft, 'tower')
  let opened = name
  function waiting() {
    const others = waits(opened) ? draftsNamed(start).filter(other => other.name !== opened && waits(other.name)) : []
    return others.flatMap(({ name: other, entries = [] }) => {
      const tower = entries.findLast(({ of, values }) => !of && values.tower)?.values.tower as T | undefined
      const isWanted = tower && (!openedAt || openedAt.id === tower.id)
      return isWanted ? [{ name: other, tower: label(tower) }] : []
    })
  }
  const begun = reactive({
    waiting: waiting(),
    /** The tower of a report that has come back, where it is not the one that the form was opened at. */
    get otherTower() {
      const { tower } = draft.form
      return draft.resumed && tower && tower.id !== openedAt?.id ? label(tower) : undefined
    },
    /** Goes on with one of them in this form. */
    goOn(other: string) {
      opened = other
      draft.open(other)
      begun.waiting = waiting()
    },
    beginNext(takenOver: Partial<F>) {
      if (opened === next) return draft.beginNext(takenOver)
      opened = next
      draft.open(next, takenOver)
    },
  })
  return begun
}
export type BegunReports = Pick<ReturnType<typeof begunReports>, 'waiting' | 'otherTower' | 'goOn'>

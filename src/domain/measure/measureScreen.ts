import type { Ref } from 'vue'
import type { Resumed } from '@/core/screens'
import { type Check, gaps, leaveField, passes, visible } from '@/kit/form'
import type { Loading } from '@/kit/load'
import type { Part, Verdict } from './measurement'
import { refuse } from './places'

/** What `MeasurePage.vue` draws: a form of either edition, or without `submit` a record that is only shown. */
export interface MeasureScreen<R> {
  title: string
  loading?: Loading
  /** For a form with a record behind each tab; `at` is the one that is shown. */
  tabs?: { labels: string[]; at: Ref<number> }
  readonly record: R
  parts(): Part<R>[]
  /** Left out by a kind that is not judged. Returns nothing while the readings do not tell. */
  verdict?(): Verdict | undefined
  draft?: Resumed & { resumed: boolean }
  chooseNearTower?(): unknown
  /** The button beside the title. */
  corner?: { label: string; run(): unknown }
  submit?(): Promise<unknown>
}

/**
 * Whether the record can be saved. The first thing that is lacking is told: required fields in their order, then
 * `more`.
 */
export function isComplete<R extends object>(parts: Part<R>[], record: R, more?: (record: R) => readonly Check[]) {
  const fields = parts.flatMap(part => (part.readonly ? [] : part.fields))
  for (const field of visible(fields, record)) {
    // a field that the user has never been in is passed over: after `onLeave` its empty height would count as 0
    const isUntouched = record[field.key] === undefined
    // the keyboard may still be open, and its field has then not been left yet
    if (!isUntouched) leaveField(field, record)
  }
  return passes([...gaps(fields, record), ...(more?.(record) ?? [])], refuse)
}

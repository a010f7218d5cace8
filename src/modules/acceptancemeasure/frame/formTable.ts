import type { Params } from '@/core/http'
import type { CheckType } from '@/domain/measure/kinds'
import { type Measurement, type Part, remarks, shown, type Verdict } from '@/domain/measure/measurement'
import type { Check } from '@/kit/form/checks'
import type { Field, Member } from '@/kit/form/fields'

/** All in which the online form of one kind differs; `measureForm` runs it. `Item` is its record on the server. */
export interface FormTable<R extends Measurement, Item = R> {
  kind: CheckType
  titles: readonly [added: string, stored: string, recheck: string]

  /** Line, tower and what else says where: a stored record and its re-check stay where they are. */
  place: readonly Field<R>[]
  /** All that follows; `closing` is the last in most kinds. Required fields are asked for in this order. */
  parts(record: R): Part<R>[]
  /** Takes a tower around the user into a new record. */
  chooseNearTower?(record: R): Promise<unknown>

  /** What a new record begins with. */
  fresh?: Partial<R>
  /** A stored record under the names of the form, where they differ. */
  read?(item: Item): R
  /** Names the place of a record that brings its ids alone; without it, by the number of its tower. */
  placeOf?(record: R): Promise<Partial<R> | undefined>
  /** Adds what has to be asked for, to a stored record and to one that has a task's tower, before it is shown. */
  ofStored?(record: R): Promise<unknown>
  ofTask?(record: R): Promise<unknown>
  /** What a re-check measures anew. By these, its place and its time a record is looked up whose save got no answer. */
  measured(record: R): readonly Member<R>[]

  /** A kind without it has no verdict and no re-check. */
  judge?(record: R): Verdict | undefined
  /** The verdict that the server has kept; it holds until something but the remarks is changed. */
  stored?(item: Item): Verdict | undefined
  /** Fetches what the verdict still lacks, when the user submits. */
  prepare?(record: R): Promise<unknown>
  /** After the required fields. */
  checks?(record: R): readonly Check[]
  /** The question before the save, for a measurement that has neither passed nor failed. */
  question?(verdict?: Verdict): string | undefined
  /** Said before that question: what the verdict was made without. */
  caveat?(record: R): string
  /** A day after the measurement it can be changed no more. */
  dayLimit?: boolean

  url: string
  /** The frame adds `id`, `remarks`, and for a judged kind `dangerId`; these may replace them. */
  params(record: R, verdict?: Verdict): Params
  /** What makes a save change that record in place of adding one, when not its `id`. */
  identity?: readonly Member<R>[]
}

export const closing: Part<Measurement> = {
  title: '其他',
  fields: [shown('examinerName', '测量人'), shown('inspectionDate', '测量时间'), remarks],
}

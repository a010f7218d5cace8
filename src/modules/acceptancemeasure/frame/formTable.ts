import type { Params } from '@/core/http'
import type { CheckType } from '@/domain/measure/kinds'
import { type Measurement, type Part, remarks, shown, type Verdict } from '@/domain/measure/measurement'
import type { Check } from '@/kit/form/checks'
import type { Field, Member } from '@/kit/form/fields'

/** All in which the online form of one kind differs, for `measureForm`. `Item` is a record as the server has it. */
export interface FormTable<R extends Measurement, Item = R> {
  kind: CheckType
  titles: readonly [added: string, stored: string, recheck: string]

  /** Line, tower and whatever else names the place. In a stored record and in a re-check they cannot be changed. */
  place: readonly Field<R>[]
  /** All parts below the place, in most kinds with `closing` as the last. At the save, gaps are told in this order. */
  parts(record: R): Part<R>[]
  /** Lets the user choose a tower near him for a new record. */
  chooseNearTower?(record: R): Promise<unknown>

  /** What a new record begins with. */
  fresh?: Partial<R>
  /** A stored record under the names of the form, where they differ. */
  read?(item: Item): R
  /** Finds the names of a place of which a record has only the ids. Left out where the place is a tower. */
  placeOf?(record: R): Promise<Partial<R> | undefined>
  /** Before a stored record is shown: adds what the server has to be asked for. */
  completeStored?(record: R): Promise<unknown>
  /** The same for a new record that begins at the tower of a task. */
  completeForTask?(record: R): Promise<unknown>
  /** The members that hold what was measured. A re-check begins without them. */
  measured(record: R): readonly Member<R>[]
  /** What tells apart the things that are measured at one place: the phase of a clamp, the name of a crossed road. */
  subject?: readonly Member<R>[]

  /** A kind without it has no verdict and no re-check. */
  judge?(record: R): Verdict | undefined
  /** The verdict that the server has stored. It holds until the user changes something other than the remarks. */
  storedVerdict?(item: Item): Verdict | undefined
  /** Fetches what the verdict still lacks, when the user submits and before a stored record goes out. */
  prepare?(record: R): Promise<unknown>
  /** What else must hold, once all required fields are filled. */
  checks?(record: R): readonly Check[]
  /** The question before the save, where the usual one about "合格" and "不合格" does not fit the verdict. */
  question?(verdict?: Verdict): string | undefined
  /**
   * What the verdict was made without, or which readings look mistyped: said in front of the question before the save.
   */
  caveat?(record: R): string
  /** The record can only be changed within a day after the measurement. */
  dayLimit?: boolean

  url: string
  /** What is sent. `id`, `remarks` and, for a kind with a verdict, `dangerId` go out without being named here. */
  params(record: R, verdict?: Verdict): Params
  /** The members by which the server finds the record that a save changes. Left out where that is `id` alone. */
  identity?: readonly Member<R>[]
}

export const closing: Part<Measurement> = {
  title: '其他',
  fields: [shown('examinerName', '测量人'), shown('inspectionDate', '测量时间'), remarks],
}

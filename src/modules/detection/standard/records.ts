import type { Condition } from '@/kit/filter/listFilter'
import type { Member } from '@/kit/form/fields'
import type { Detection, Part, Verdict } from '../frame/formTable'
import type { AssumedDetail, AssumedValues } from './assumed'

/** A code and, under the same name with "Str", its label. */
type Coded<Key extends string> = Partial<Record<Key | `${Key}Str`, string>>
/** What a tower-climbing check and a line-walking check look at, one by one. */
export type Item = 'jdzz' | 'gt' | 'dxhd' | 'dgj' | 'ffss' | 'jyz' | 'jj' | 'ddx' | 'qt'

/** One measured surface of an insulator, in a salt density record. */
export interface Detail extends Coded<'detecSide'>, AssumedDetail {
  jyzType?: string
}

/** A record of a standard kind; each has its share of these. What else it has travels back unchanged. */
export interface StandardRecord
  extends
    Detection,
    Coded<'result' | 'ifhg' | 'isTtsh' | 'phase' | 'isGood' | 'xb' | 'csff' | 'yxjy' | `${Item}Isnomal`>,
    Partial<Record<`${Item}Remarks` | `${Item}ImgUrl`, string>>,
    AssumedValues {
  towerName?: string
  detectDate?: string
  /** The station whose people the control person is one of; a tower-climbing check has it in `office`, others may. */
  officeId?: string
  office?: { id?: string }
  managerId?: string
  managerName?: string
  imgUrl?: string

  /** The other circuit on the same tower. */
  isTtshName?: string
  lineTtId?: string
  lineTtName?: string
  towerTtId?: string
  towerTtNo?: string

  /** Zero value: the number of the insulator string. */
  jyzNum?: string

  /** Salt density: the creepage distance of the pollution zone, and the month since which dirt has gathered. */
  distance?: string
  startDate?: string
  details?: Detail[]

  /** Hydrophobicity: pollution grade, test position, appearance, who tested, the insulator model's name and id. */
  whdj?: string
  jcwz?: string
  wgjc?: string
  userName?: string
  jyzxh?: string
  jyzcz?: string

  /** Line walking: where it ended. */
  endTowerId?: string
  endTowerNo?: string
}
export type Key = Member<StandardRecord>

/** In what the standard kinds differ. */
export interface StandardKind {
  /** What the form calls it, when not by the kind's name. */
  formName?: string

  // ---- the form
  /** Its parts, made for each opening; required fields are checked in their order. */
  parts(record: () => StandardRecord): Part<StandardRecord>[]
  /** Runs on a record whose tower has been chosen, or was given. */
  towerChosen?(record: StandardRecord): Promise<unknown>
  /** No tower is chosen from those nearby. */
  withoutNearby?: boolean
  /** Without it no record fails. */
  failed?(record: StandardRecord): boolean
  /** The words for its result. */
  result?(record: StandardRecord): string | undefined
  /** After a save the form goes back to where it was opened, not to the list. */
  goesBack?: boolean

  /** What tells apart the records that one tower may get on one day. */
  subject?: readonly Key[]

  // ---- the list
  /** Its pages count detail rows, not records. */
  countsDetails?: boolean
  /** The conditions that only this kind has. */
  conditions: Condition[]
  /** The values of `orderBy`: newest first, and by line and tower. */
  orderBy: readonly [newest: string, lineTower: string]
  /** One more line of a row. */
  line?(record: StandardRecord): string | undefined
}

export function verdictOf({ result, failed }: StandardKind, record: StandardRecord): Verdict | undefined {
  const text = result?.(record)
  return text ? { text, tone: failed?.(record) ? 'bad' : 'good' } : undefined
}

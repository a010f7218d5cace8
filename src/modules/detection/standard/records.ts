import type { Condition } from '@/kit/filter/listFilter'
import type { Member } from '@/kit/form'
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
  /** The control person's station. A tower-climbing check has it in `office`, and other kinds may too. */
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
  // ---- the form
  /** What its title calls the kind, when not by the kind's name. */
  formName?: string
  /** Made for each opening; `record` returns what the form holds. Required fields are checked in this order. */
  parts(record: () => StandardRecord): Part<StandardRecord>[]
  /** Looks up what belongs to a tower with which the form was opened, as it is done when the user chooses one. */
  openedWithTower?(record: StandardRecord, earlier?: boolean): Promise<unknown>
  /** As in `FormTable`. */
  prepare?(record: StandardRecord): Promise<unknown>
  /** As in `FormTable`. */
  nameRows?(record: StandardRecord): unknown
  /** No tower is chosen from those nearby. */
  withoutNearby?: boolean
  /** Whether the tower needs work. Without it no record fails. */
  failed?(record: StandardRecord): boolean
  /** The words for its result. */
  result?(record: StandardRecord): string | undefined
  /** After a save the form goes back to where it was opened, not to the list. */
  backAfterSave?: boolean

  /** The members that tell apart the records that one tower may get on one day. */
  subject?: readonly Key[]

  // ---- the list
  /** The server counts the rows of `details`, not the records. */
  countsDetails?: boolean
  /** The conditions beside those that all kinds have. */
  conditions: Condition[]
  /** The values of `orderBy`: newest first, and by line and tower. */
  orderBy: readonly [newest: string, lineTower: string]
  /** What a row of the list says beside tower, date and verdict. */
  rowText?(record: StandardRecord): string | undefined
}

export function verdictOf({ result, failed }: StandardKind, record: StandardRecord): Verdict | undefined {
  const text = result?.(record)
  return text ? { text, tone: failed?.(record) ? 'bad' : 'good' } : undefined
}

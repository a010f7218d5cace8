import { companyConfig } from '@/domain/baseData/baseData'
import type { Marks } from './keptVisit'

/** One part of a tower to be photographed, as the server's catalogue names it. */
export interface CatalogueUnit {
  label: string
  /** "-1" is the unit for feedback on problems, which is never required. */
  value: string | number
  /** "1": no check-out without a photo of it. */
  required?: string | number
}
/** A unit as a visit asks for it. */
export interface VisitUnit {
  label: string
  value: string
  required: string
  /** See `isOnTheWay`. */
  beforeQiandao: string
}
/** The unit can be photographed on the way to the tower, before the check-in. */
export const isOnTheWay = ({ beforeQiandao }: VisitUnit) => beforeQiandao === '1'
/** Without a photo of the unit there is no check-out. */
export const isRequired = ({ required }: VisitUnit) => required === '1'
/** A photo of a unit on the phone. */
export interface UnitPhoto extends Marks {
  /** Its address on the phone, which stays its name when the server has it. */
  imageURI: string
  /** Empty for one that the server has and does not show. */
  preview?: string
  path: ''
  /** The server's id, once it has the photo. */
  id?: string
  /** Marks that were sent and got no answer. */
  unsure?: Marks
}
export interface PhotoUnit extends VisitUnit {
  photoList: UnitPhoto[]
}
/** The values of the units that a company wants before and after the check-in, joined by commas. */
interface UnitChoice {
  before?: string
  after?: string
}
export const companyUnits = async (): Promise<UnitChoice> => ({
  before: await companyConfig('olvu_xunshi_bf'),
  after: await companyConfig('olvu_xunshi_zy'),
})

/** The units that such a list of values names, in its order. */
export const unitsNamed = <U extends CatalogueUnit>(catalogue: U[], values = '') =>
  values.split(',').flatMap(value => catalogue.filter(unit => String(unit.value) === value.trim()))

/** The units of a visit in the order they are met. A company that has chosen none for after the check-in gets all. */
export function chooseUnits(catalogue: CatalogueUnit[], { before, after }: UnitChoice): VisitUnit[] {
  if (!catalogue.length) return [{ label: '拍照', value: '1', required: '0', beforeQiandao: '0' }]
  const early = unitsNamed(catalogue, before)
  const atTower = unitsNamed(catalogue, after)
  return [...new Set([...early, ...(atTower.length ? atTower : catalogue)])].map(unit => ({
    label: unit.label,
    value: String(unit.value),
    required: String(unit.required ?? '0'),
    beforeQiandao: early.includes(unit) ? '1' : '0',
  }))
}

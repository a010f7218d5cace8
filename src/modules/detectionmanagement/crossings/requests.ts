import { uriText } from '@/core/decodedTwice'
import { asList } from '@/core/locals'
import { orLastFound, unrefused } from '@/kit/load'
import type { CheckFacts, PointFacts } from './assumed'

/** A place where a span between two towers crosses something. */
export interface CrossingPoint extends PointFacts {
  id: string
  name: string
  /** A value of the dictionary `span_type`. */
  type?: string
  voltageGrade?: string
  lineId?: string
  /** "1": the point needs a sign against fishing, and a check needs a photo of the sign. */
  fishingLogo?: string
}

type Metres = string | number
/** The clearance that a type of crossing must keep. */
export interface Standard {
  id: string
  name: string
  voltageGrade: string
  verticalDistance?: Metres
  horizontalDistance: Metres
  fishingLogo?: string
}

/** What is measured at a point, as it is typed. */
export interface Readings {
  acrossDistance: string
  acrossTowerDisyance: string
  acrossAngle: string
  temperature: string
  verticalDistanceC: string
  horizontalDistanceC: string
}
export interface CrossingCheck extends Partial<Readings>, CheckFacts {
  id: string
  /** The name of its standard, and the distances that the standard asks for. */
  acrossName?: string
  verticalDistance?: Metres
  horizontalDistance?: Metres
  acrossTypeName?: string
  remarks?: string
  files?: { filePath: string }[]
}

export const timeout = 15_000

/** The standards for a type of crossing; without signal those of the last time. */
export function getAcrossTypes(type?: string) {
  const url = '/across/getTowerInfoTByType'
  const ask = () => unrefused<Standard[]>({ method: 'get', url, params: { type }, timeout }).then(asList)
  return orLastFound(`crossingStandards_${type}`, ask)
}
export function standardLabel({ name, voltageGrade, verticalDistance, horizontalDistance }: Standard) {
  const distances = Number(verticalDistance)
    ? `垂直:${verticalDistance}m 水平:${horizontalDistance}m`
    : `水平：${horizontalDistance}m`
  return `${name}(${voltageGrade}) ${distances}`
}

/** The request for all points whose name contains a text. */
export const searchFor = (name: string) =>
  ({ method: 'get', url: '/across/getSearchs', params: { name: uriText(name) }, timeout }) as const

/** The parameters of a save without those that are empty. */
export const withValues = (fields: Record<string, string | number | null | undefined>) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== ''))

/** The request for one check, with its photos. */
export const checkDetails = (id: string) =>
  ({ method: 'get', url: '/across/getAcrossRecordDetails', params: { id } }) as const

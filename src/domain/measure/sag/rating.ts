import type Big from 'big.js'
import { exact, fixed } from '@/kit/form'
import type { Measurement, Verdict } from '../measurement'

// What the three ways of observing a sag share. Each value is written with eight decimals, and the next is reckoned
// from what is written: whoever checks a record by hand comes to the same rating.

/** The design sags of a span, from -20 °C to 40 °C in steps of five. */
// prettier-ignore
export const sagMarks = [
  'sagNumF2', 'sagNumF15', 'sagNumF1', 'sagNumF05', 'sagNum0', 'sagNum05', 'sagNum1',
  'sagNum15', 'sagNum2', 'sagNum25', 'sagNum3', 'sagNum35', 'sagNum4',
] as const
export type DesignSags = Partial<Record<(typeof sagMarks)[number], string | number>>

/** Lengths are metres. `towerId` is the tower at which the span begins, `towerNo` the numbers of both its ends. */
export interface Sag extends Measurement {
  voltageGradeStr?: string
  phase?: string
  phaseStr?: string
  /** The tower at which the span ends. */
  observationTower?: string
  /** The lengths that the ledger does not have: the user types them. */
  lacks?: string[]
  /** The span's design sags, in the order of `sagMarks`. */
  designSags?: string[]
  temperature?: string
  /** The design sag that a stored record was judged by; it holds for as long as the temperature stays. */
  judgedWith?: { temperature?: string; designSag?: string }
  /** Rows of the page that are computed. On an isolated span the measured sag is typed. */
  measuredSag?: string
  designSag?: string
  deviation?: string
  deviationRate?: string
  /** At a task's tower the span is chosen as soon as its phase is: each wire has spans of its own. */
  task?: { lineId?: string; towerId?: string }

  // ---- of a stored record
  startTowerNo?: string
  endTowerNo?: string
  testResults?: string
}

/** Ground wire, optical cable, conductor: each has its own design sags. */
export type WireType = '1' | '2' | '3'
/** Of the phases, 14 is the ground wire and 15 the optical cable. */
export function wireType(phase: unknown): WireType {
  if (String(phase) === '14') return '1'
  return String(phase) === '15' ? '2' : '3'
}

export const written = (value?: Big) => (value ? fixed(value, 8) : '')

/** No wire hangs straight: a zero stands for a design sag that was never entered. */
const known = (sag?: string) => (exact(sag)?.gt(0) ? exact(sag) : undefined)
/** The sag between two design sags, for temperatures five degrees apart; `bound` is the lower temperature. */
const between = (upper: Big, lower: Big, bound: number, temperature: Big) =>
  lower.plus(upper.minus(lower).div(5).times(temperature.minus(bound)))

/** Empty for a temperature outside the table, and where a design sag is missing. */
export function calculateDDesignSag({ towerId, observationTower, temperature, designSags = [], judgedWith }: Sag) {
  const t = exact(temperature)
  if (!towerId || !observationTower || !t || t.lt(-20) || t.gt(40)) return ''
  const hasSameTemperature = exact(judgedWith?.temperature)?.eq(t)
  const sagOfRecord = known(judgedWith?.designSag)
  if (hasSameTemperature && sagOfRecord) return written(sagOfRecord)
  const at = sagMarks.findLastIndex((_, mark) => t.gte(mark * 5 - 20))
  const [bound, lower, upper] = [at * 5 - 20, known(designSags[at]), known(designSags[at + 1])]
  if (t.eq(bound)) return written(lower)
  return lower && upper ? written(between(upper, lower, bound, t)) : ''
}

const failed: Verdict = { code: '0', text: '不合格', tone: 'bad' }
const passed: Verdict = { code: '1', text: '合格', tone: 'good' }
const excellent: Verdict = { code: '2', text: '优秀', tone: 'good' }
export const ratingByCode = (code: unknown) => [failed, passed, excellent].find(rating => rating.code === String(code))
/** The rating of a sag that is off its design by `rate` percent. */
function ratingOf(rate: Big) {
  if (rate.lt(2)) return excellent
  return rate.lt(2.5) ? passed : failed
}

/** All that follows from a measured sag; what cannot be told yet is empty. */
export function compared(sag: Sag, measuredSag = '') {
  const designSag = calculateDDesignSag(sag)
  const [measured, design] = [exact(measuredSag), exact(designSag)]
  const deviation = written(measured && design && measured.minus(design))
  const deviationRate = design?.gt(0) ? written(exact(deviation)?.times(100).div(design).abs()) : ''
  const rate = exact(deviationRate)
  const result = rate && ratingOf(rate)
  return { measuredSag, designSag, deviation, deviationRate, result }
}
export type Compared = ReturnType<typeof compared>

/** The sag of a wire whose tangent passes `a` and `b` metres below its two suspension points. */
export const sagBetween = (a?: Big, b?: Big) =>
  a?.gte(0) && b?.gte(0) ? written(a.sqrt().plus(b.sqrt()).pow(2).div(4)) : ''

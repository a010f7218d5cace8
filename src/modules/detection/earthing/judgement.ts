import { exact, textOf } from '@/kit/form'

/** The places at a tower's feet where its earthing is measured. */
export const allPoints = ['a', 'b', 'c', 'd'] as const
export type Point = (typeof allPoints)[number]

/** What a verdict follows from, all as typed: ohms, and the season's coefficient. */
export type Readings = Partial<Record<`gauged${Point}` | 'towerType' | 'design' | 'jjxs', string>>

/** A reading is raised by the season's coefficient to what it may be in the driest month. */
export const coefficients = { min: 1.4, max: 1.8 }

const pointCounts: Record<string, number> = { 1: 1, 4: 1, 3: 2, 2: 4, 5: 4, 6: 4 }
const judgedCounts: Record<string, number> = { 1: 1, 3: 2 }
/** The points that a tower of this type has. */
export const points = (towerType = '') => allPoints.slice(0, pointCounts[towerType] ?? 0)
/** The points whose values are judged: type "4" has one point, but a value at any of the four counts. */
export const judgedPoints = (towerType = '') => allPoints.slice(0, judgedCounts[towerType] ?? 4)

export const isMeasured = (readings: Readings, point: Point) => !!String(readings[`gauged${point}`] ?? '').trim()
/** The type's own points, and any other that holds a value: it may fail the tower, so the user has to see it. */
export const shownPoints = (readings: Readings) =>
  allPoints.filter(point => points(readings.towerType).includes(point) || isMeasured(readings, point))

/** No resistance is below zero: such a reading would pass any limit. */
export function ohms(typed?: string) {
  const value = exact(typed)
  return value?.gte(0) ? value : undefined
}

/** An unknown design value counts as 0: no tower passes by it. */
const designOf = ({ design }: Readings) => ohms(textOf(design).trim() || '0')

export const isCoefficient = (jjxs?: string) => Number(jjxs) >= coefficients.min && Number(jjxs) <= coefficients.max

/**
 * The reading times the season's coefficient, with two decimals; empty when either is no number. Plain numbers are
 * multiplied, not exact decimals, so that it comes out as in the records that the server already has.
 */
export function corrected(measured?: string, jjxs?: string) {
  return ohms(measured) && ohms(jjxs) ? (Number(measured) * Number(jjxs)).toFixed(2) : ''
}

/**
 * Why a point fails; nothing when it passes or cannot be judged. `value` is its corrected reading: a stored record
 * gives the one that was saved.
 */
export function failureAt(
  readings: Readings,
  point: Point,
  value = corrected(readings[`gauged${point}`], readings.jjxs),
) {
  const [resistance, design] = [exact(value), designOf(readings)]
  if (!resistance || !design || !judgedPoints(readings.towerType).includes(point)) return
  // no earthing is perfect: zero says that the instrument was not connected
  if (resistance.eq(0)) return '换算值为0'
  if (resistance.gt(design)) return textOf(readings.design).trim() ? '超过设计值' : '没有设计值，按不合格处理'
}

/** `gaugeflag` "0" passes and "1" fails; without it, `lacks` says what has to be entered first. */
type Judgement = { gaugeflag: '0' | '1'; lacks?: undefined } | { gaugeflag?: undefined; lacks: string }

export function judge(readings: Readings): Judgement {
  const measured = judgedPoints(readings.towerType).filter(point => isMeasured(readings, point))
  const unreadable = measured.find(point => !ohms(readings[`gauged${point}`]))
  const ownPoints = points(readings.towerType)
  if (!ownPoints.length) return { lacks: '请选择杆塔结构类型！' }
  // a reading at D that was typed before the type was changed can fail the tower, but not pass it alone
  if (!ownPoints.some(point => measured.includes(point))) return { lacks: '请填写接地电阻值！' }
  if (unreadable) return { lacks: `接地电阻值${unreadable.toUpperCase()}不是有效的数字！` }
  if (!isCoefficient(readings.jjxs)) return { lacks: '季节系数应在1.4到1.8之间！' }
  if (!designOf(readings)) return { lacks: '设计电阻值不是有效的数字！' }
  return { gaugeflag: measured.some(point => failureAt(readings, point)) ? '1' : '0' }
}

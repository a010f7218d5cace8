import type { Circuit } from '@/domain/detection/sameTower'
import type { Check } from '@/kit/form/checks'
import { exact, fixed } from '@/kit/form/decimals'
import { type Field, textOf } from '@/kit/form/fields'
import { type Measurement, type Part, reading, verdicts } from './measurement'

export const legs = ['a', 'b', 'c', 'd'] as const
export type Leg = (typeof legs)[number]

/** Ohms at each leg; the members that end in 2 are the rows of the converted values. */
export interface Earthing extends Measurement, Partial<Circuit & Record<`gauged${Leg}` | `gauged${Leg}2`, string>> {
  towerType?: string
  towerTypeStr?: string
  design?: string
  /** The season's coefficient, which raises a reading to what it may be in the driest month. */
  jjxs?: string
}
export const earthingVerdicts = verdicts({ passed: '0', failed: '1' })

export function converted(earthing: Earthing, leg: Leg) {
  const [measured, coefficient] = [exact(earthing[`gauged${leg}`]), exact(earthing.jjxs)]
  return measured && coefficient ? fixed(measured.times(coefficient), 3) : ''
}
/**
 * `undefined` while it cannot be told. A zero does not pass: the instrument was not connected, as no earthing is
 * perfect.
 */
function passes(resistance: unknown, most: unknown) {
  const [value, design] = [exact(resistance), exact(most)]
  if (!value || !design) return undefined
  return value.gt(0) && value.lte(design)
}
const legPasses = (earthing: Earthing, leg: Leg) => passes(converted(earthing, leg), earthing.design)
export function judgeEarthing(earthing: Earthing) {
  const results = legs.map(leg => legPasses(earthing, leg))
  return results.includes(undefined) ? undefined : earthingVerdicts.of(results.every(Boolean))
}

/** The readings with all that follows from them, as both editions keep them. */
export function earthingValues(earthing: Earthing) {
  const { design, jjxs } = earthing
  const ofLegs = legs.flatMap(leg => [
    [`gauged${leg}`, earthing[`gauged${leg}`]],
    [`gauged${leg}2`, converted(earthing, leg)],
  ])
  return { design, jjxs, ...(Object.fromEntries(ofLegs) as Record<string, string>) }
}

/** For a row of a list: what was stored, and the legs that have failed by it. */
export function earthingInWords(row: Earthing) {
  const bad = legs.filter(leg => passes(row[`gauged${leg}2`], row.design) === false)
  return [
    `设计值 ${textOf(row.design) || '—'} Ω`,
    `${legs.map(leg => `${leg.toUpperCase()} ${textOf(row[`gauged${leg}2`]) || '—'}`).join(' · ')} Ω`,
    bad.length > 0 && `不合格：${bad.join('、').toUpperCase()}`,
  ]
}

/**
 * Whether the coefficient can be used. With 0 all readings would convert to 0, and a sound earthing would fail. With a
 * value between 0 and 1, which the buttons pass on their way up from 0, a bad earthing could pass.
 */
export const hasCoefficient = ({ jjxs }: Earthing) => !!exact(jjxs)?.gte(1)
function coefficientFault(earthing: Earthing) {
  if (hasCoefficient(earthing)) return
  return exact(earthing.jjxs)?.gt(0) ? '季节系数不应小于1' : '该杆塔没有季节系数，请先用加减按钮设置'
}

const measuredAt = (leg: Leg) => {
  const label = `接地电阻值${leg.toUpperCase()}`
  return reading<Earthing>({ key: `gauged${leg}`, label, unit: 'Ω', missing: `请填写${label}！` })
}
const convertedAt = (leg: Leg): Field<Earthing> => ({
  key: `gauged${leg}2`,
  label: `换算值${leg.toUpperCase()}`,
  unit: 'Ω',
  computed: earthing => converted(earthing, leg),
  warns: earthing => legPasses(earthing, leg) === false,
})
/**
 * What is wrong with the coefficient of a new record, once its tower is chosen. A stored record is checked only at the
 * save, by `earthingChecks`: it may have lost the coefficient that its readings were converted with.
 */
const faultOfNew = (earthing: Earthing) => (earthing.towerId && !earthing.id ? coefficientFault(earthing) : undefined)
export const earthingParts = (towerType: Field<Earthing>): Part<Earthing>[] => [
  {
    title: '设计参数',
    fields: [
      towerType,
      reading({ key: 'design', label: '设计值', unit: 'Ω', missing: '请填写设计值（Ω）！' }),
      { key: 'jjxs', label: '季节系数', step: { by: 0.05, downFrom: 0, only: true }, fault: faultOfNew },
    ],
  },
  { title: '实测值', fields: legs.map(measuredAt) },
  { title: '换算值', fields: legs.map(convertedAt) },
]
export const earthingChecks = (earthing: Earthing): Check[] => [
  [!hasCoefficient(earthing), coefficientFault(earthing) ?? ''],
  [!judgeEarthing(earthing), '请填写有效的数字！'],
]

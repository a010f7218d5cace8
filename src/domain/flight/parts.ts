import type { Machine } from './machine'

/** The `major` of a specialised patrol, which photographs the same parts of every tower. */
export const specialised = '2'
const directCurrent = ['510kV', '800kV', '1100kV']

interface Kind {
  voltageGrade?: string
  /** "2" a tension tower. */
  towerProp?: string
  ttshFlag?: string
}
const kindOf = ({ voltageGrade = '', towerProp, ttshFlag }: Kind) => ({
  direct: directCurrent.includes(voltageGrade),
  tension: String(towerProp) === '2',
  shared: String(ttshFlag) === '1',
})

/** The parts to photograph at a tower, by its current and its structure. */
export function partsFor({ partAll = {} }: Machine, tower: Kind, major: string) {
  const { direct, tension, shared } = kindOf(tower)
  const group = major === specialised ? 'zxPart' : `${direct ? 'zl' : 'jl'}Part${tension ? '_nz' : ''}`
  return { opParts: partAll[group], ...(shared && { opParts_tt: partAll.part_tt }) }
}

/** The same from the groups of the manual tour, which also tell one circuit from several. */
export function tourPartsFor({ partAll = {} }: Machine, tower: Kind, major: string) {
  const { direct, tension, shared } = kindOf(tower)
  if (major === specialised) return { opParts: partAll.zxPart }
  if (direct || !shared) return { opParts: partAll[`${direct ? 'zl' : 'jl'}dh${tension ? 'nz' : 'zx'}Part`] }
  return { opParts: partAll[tension ? 'jlshnzxPart' : 'jlshzxPart'], opParts_tt: partAll.part_tt }
}

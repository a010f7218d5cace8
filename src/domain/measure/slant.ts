import type { Check } from '@/kit/form/checks'
import { exact, fixed } from '@/kit/form/decimals'
import { type Field, textOf } from '@/kit/form/fields'
import { type Measurement, reading, verdicts } from './measurement'
import type { Source } from './places'

export interface Slant extends Measurement {
  /** "2" is a tension tower. */
  towerType?: string
  towerTypeStr?: string
  /** Metres. */
  pylonHeight?: string
  /** The ledger knows the tower, but not its height. */
  heightLacks?: boolean
  /** The ledger knows the tower, but not its structure. */
  typeLacks?: boolean
  lrDirection?: string
  sizeDirection?: string
  /** Millimetres by which the top stands off, seen from the front and from the side. */
  forntOffset?: string
  lateralOffset?: string
  /** Whether it leans inward; see `inward`. */
  isPour?: string
  /** Rows of the page that are computed. */
  totalOffset?: string
  offsetRate?: string
}

export function sumOffset({ forntOffset, lateralOffset }: Slant) {
  const [front, lateral] = [exact(forntOffset), exact(lateralOffset)]
  return front && lateral ? fixed(front.pow(2).plus(lateral.pow(2)).sqrt(), 2) : ''
}
/** Millimetres for each metre of height. */
export function offsetRate(slant: Slant) {
  const [total, height] = [exact(sumOffset(slant)), exact(slant.pylonHeight)]
  return total && height?.gt(0) ? fixed(total.div(height), 1) : ''
}

const isTensionTower = ({ towerType }: Slant) => textOf(towerType) === '2'
/** The codes of `isPour`. */
const inward = { yes: '1', no: '2' }
export function judgeSlant(slant: Slant) {
  const [isPour, rate] = [textOf(slant.isPour), exact(offsetRate(slant))]
  if (!isPour) return
  // a tension tower is built to lean against its wires: only the direction counts
  if (isTensionTower(slant)) return verdicts().of(isPour !== inward.yes)
  const most = Number(slant.pylonHeight) < 100 ? 3 : 1.5
  if (!rate) return
  return verdicts().of(rate.lte(most) && isPour === inward.no)
}

/** What the ledger says of the chosen tower. */
export const slantOfTower = (towerProp: unknown, pylonHeight: unknown) => ({
  towerType: textOf(towerProp),
  pylonHeight: textOf(pylonHeight),
  heightLacks: !exact(pylonHeight)?.gt(0),
  typeLacks: !textOf(towerProp),
})
export const broughtByTower = ['towerType', 'towerTypeStr', 'pylonHeight', 'heightLacks', 'typeLacks'] as const

/** If the ledger has no height, the user types it: without it only a tension tower could be judged. */
const pylonHeight = reading<Slant>({
  key: 'pylonHeight',
  label: '杆塔全高',
  unit: 'm',
  readonly: slant => !slant.heightLacks,
  required: slant => !!slant.heightLacks && !isTensionTower(slant),
})
const sides = (first: string, second: string) => [
  { value: '1', label: first },
  { value: '2', label: second },
]

/** The editions have their own titles over the two directions. */
export const slantFields = (source: Pick<Source, 'dict'>, [across, along]: [string, string]): Field<Slant>[] => [
  pylonHeight,
  { key: 'lrDirection', label: '左右方向', title: across, items: sides('左', '右'), required: true },
  reading({ key: 'forntOffset', label: '正面偏移量', unit: 'mm' }),
  { key: 'sizeDirection', label: '大小方向', title: along, items: sides('大', '小'), required: true },
  reading({ key: 'lateralOffset', label: '侧面偏移量', unit: 'mm' }),
  { key: 'totalOffset', label: '总偏移量', unit: 'mm', computed: sumOffset },
  { key: 'offsetRate', label: '倾斜率', unit: '‰', computed: offsetRate },
  { key: 'isPour', label: '是否内倾', dict: source.dict('JCGL_YES_NO'), required: true },
]
export const slantChecks = (slant: Slant): Check[] => [
  [!judgeSlant(slant), slant.heightLacks ? '请输入杆塔全高！' : '缺少杆塔全高，无法判定，请重新选择杆塔！'],
]

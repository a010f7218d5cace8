import { type Check, type Dictionary, exact, type Field, textOf } from '@/kit/form'
import type { StoredClampNames } from './assumed'
import { farOffInWords, isFarOff, type Measurement, type Part, reading, verdicts } from './measurement'
import type { Source } from './places'

/**
 * The four crimped fittings of a span, by a record's `status`: clamp and sleeve of the conductor, clamp and sleeve of the
 * ground wire.
 */
export type Fitting = '1' | '2' | '3' | '4'
export const onConductor = (status: Fitting) => status === '1' || status === '2'
/** The ground wire's sleeve: its crimp is not measured, and there is no verdict. */
export const isOnlyLocated = (status: Fitting) => status === '4'

/** Where in a bundle of conductors a crimp is measured. */
const positions = {
  weldingLeft: '左',
  weldingRigt: '右',
  weldingUp: '上',
  weldingDown: '下',
  weldingLeftu: '左上',
  weldingRigtu: '右上',
  weldingLeftd: '左下',
  weldingRigtd: '右下',
  weldingLeftm: '左中',
  weldingRigtm: '右中',
  weldingLeftmu: '左中上',
  weldingRigtmu: '右中上',
  weldingLeftmd: '左中下',
  weldingRigtmd: '右中下',
}
export type Size = 'weldingSize' | keyof typeof positions
export const allSizes = ['weldingSize', ...Object.keys(positions)] as Size[]
export const sizeLabel = (size: Size) => (size === 'weldingSize' ? '压接尺寸' : `压接尺寸 (${positions[size]})`)

const withCorners = (...middle: Size[]): Size[] => [
  'weldingLeftu',
  'weldingRigtu',
  ...middle,
  'weldingLeftd',
  'weldingRigtd',
]
/** The sizes of a conductor's fitting, by the code of its layout. */
const layouts = {
  '1': ['weldingSize'],
  '2': ['weldingLeft', 'weldingRigt', 'weldingUp', 'weldingDown'],
  '5': withCorners(),
  '7': withCorners('weldingLeftm', 'weldingRigtm'),
  '8': withCorners('weldingLeftmu', 'weldingRigtmu', 'weldingLeftmd', 'weldingRigtmd'),
} satisfies Record<string, Size[]>
type Layout = keyof typeof layouts

/** Sizes are across the flats, in millimetres. */
export interface Clamp extends Measurement, StoredClampNames, Partial<Record<Size, string>> {
  /** The code of its layout: which sizes a conductor's fitting has. */
  checkType?: Layout
  /** The line's voltage grade, where the user has to say it. */
  askedGrade?: string
  askedGradeName?: string
  installPhase?: string
  phaseName?: string
  seat?: string
  installLine?: string
  /** S, which no size may exceed. */
  oppositeCrimping?: string
  /** Metres from the end of the span that has the higher number. */
  spacerDistance?: string

  // ---- of a stored record
  status?: Fitting
  isQualified?: string
  testingPersonnel?: string
  /** The label of `installLine`. */
  positionName?: string
  /** A phone sends them, and no form fills them. */
  installPosition?: string
  clampOutle?: string
  overhangClamped?: string
}

/** The layout for each voltage grade, by its kilovolts. */
const layoutOf: Record<string, Layout> = {
  220: '2',
  330: '2',
  400: '5',
  500: '5',
  // the servers' name for ±500 kV
  510: '5',
  660: '5',
  750: '7',
  800: '8',
  1000: '8',
  1100: '8',
}
/** The layout for a grade in words, for example "±800kV". Grades that the table lacks have a single size. */
export function layoutOfGrade(grade?: string) {
  if (!grade) return undefined
  const kilovolts = String(grade).match(/\d+/)?.[0] ?? ''
  return layoutOf[kilovolts] ?? '1'
}
/** The layout in which a stored record was measured: the largest one for which it has every size. */
export const layoutOfSizes = (clamp: Clamp) =>
  (['8', '7', '5', '2', '1'] as const).find(layout => layouts[layout].every(size => textOf(clamp[size])))

export function sizesOf(status: Fitting, { checkType }: Clamp): Size[] {
  if (isOnlyLocated(status)) return []
  if (!onConductor(status)) return ['weldingSize']
  return checkType ? layouts[checkType] : []
}
/**
 * All sizes as they are saved: those that the layout does not have are empty, also where something was typed before.
 */
export function savedSizes(status: Fitting, clamp: Clamp) {
  const shown = sizesOf(status, clamp)
  return Object.fromEntries(allSizes.map(size => [size, shown.includes(size) ? textOf(clamp[size]) : ''])) as Record<
    Size,
    string
  >
}

/** Whether a size is not above S; nothing as long as one of them is missing. */
function isWithin(clamp: Clamp, size: Size) {
  const [measured, most] = [exact(clamp[size]), exact(clamp.oppositeCrimping)]
  return most && measured?.lte(most)
}
export const exceedsS = (clamp: Clamp, size: Size) => isWithin(clamp, size) === false
/** For a row of a list: each size with its place, and those that exceed S. */
export function crimpsInWords(clamp: Clamp) {
  const place = (size: Size) => (size === 'weldingSize' ? '' : positions[size])
  const sizes = allSizes.filter(size => textOf(clamp[size]))
  const measured = sizes.map(size => `${place(size)} ${clamp[size]}`.trim()).join(' · ')
  const above = sizes.filter(size => exceedsS(clamp, size)).map(place)
  return [
    `压接尺寸 ${measured || '—'}，S ${textOf(clamp.oppositeCrimping) || '—'} mm`,
    sizes.length > 1 && above.length > 0 && `超标：${above.join('、')}`,
  ]
}
/** One size above S fails the fitting. It passes when all sizes are there, and none is above S. */
export function judgeClamp(status: Fitting, clamp: Clamp) {
  const within = sizesOf(status, clamp).map(size => isWithin(clamp, size))
  if (within.includes(false)) return verdicts().of(false)
  return within.length && within.every(Boolean) ? verdicts().of(true) : undefined
}
export const clampChecks = (status: Fitting, clamp: Clamp): Check[] => [
  // there is no verdict as long as a size is missing, or S
  [!isOnlyLocated(status) && !judgeClamp(status, clamp), '请输入压接尺寸！'],
]

export const clampCaveat = (status: Fitting, clamp: Clamp) =>
  farOffInWords(
    sizesOf(status, clamp)
      .filter(size => isFarOff(clamp[size], clamp.oppositeCrimping))
      .map(sizeLabel),
  )

/** The left and the right ground wire, among the phases. */
const groundWires = ['3', '10']
/** The sides of the higher and the lower tower number (大号侧, 小号侧), among the positions. */
const towerSides = ['dh', 'xh']
/** The choices of a fitting, in the dictionary's order. */
function clampDictionaries(status: Fitting, { dict }: Pick<Source, 'dict'>) {
  const itemsOf =
    (type: string, offered: (value: string) => boolean): Dictionary =>
    async () =>
      (await dict(type)())?.filter(item => offered(textOf(item.value)))
  return {
    phases: itemsOf('install_phase_type', value => onConductor(status) || groundWires.includes(value)),
    positions: itemsOf('install_line_type', value =>
      onConductor(status) ? !towerSides.includes(value) : towerSides.includes(value),
    ),
  }
}

/** Asks for the voltage grade where the line has none: it decides which sizes are measured. */
const gradeField = ({ dict }: Pick<Source, 'dict'>): Field<Clamp> => ({
  key: 'askedGrade',
  labelKey: 'askedGradeName',
  label: '电压等级',
  dict: dict('VOLTAGE_GRADE'),
  required: true,
  // the choice sets `checkType`, and the field has to stay after it
  when: clamp => !!clamp.lineId && (!clamp.checkType || !!clamp.askedGrade),
  changed(clamp) {
    clamp.checkType = layoutOfGrade(clamp.askedGradeName)
  },
})

export function mountingFields(status: Fitting, source: Pick<Source, 'dict'>): Field<Clamp>[] {
  const { phases, positions } = clampDictionaries(status, source)
  const distance = { key: 'spacerDistance', unit: 'm', missing: '请输距大号侧间隔棒距离！' } as const
  const digits = { whole: 8, decimals: 2 }
  const position: Field<Clamp> = { key: 'installLine', labelKey: 'positionName', label: '安装位置', dict: positions }
  const ofFitting: Record<Fitting, Field<Clamp>[]> = {
    '1': [],
    '2': [position, reading({ ...distance, label: '距大号侧距离', required: false }, digits)],
    '3': [{ ...position, required: true }],
    '4': [reading({ ...distance, label: '距大号侧间隔棒距离' }, digits)],
  }
  return [
    ...(onConductor(status) ? [gradeField(source)] : []),
    { key: 'installPhase', labelKey: 'phaseName', label: '安装相别', dict: phases, required: true },
    ...ofFitting[status],
  ]
}

/** The sizes with their S. */
export function crimpParts(status: Fitting, clamp: Clamp): Part<Clamp>[] {
  if (isOnlyLocated(status)) return []
  const sizes = sizesOf(status, clamp).map(key =>
    reading<Clamp>({
      key,
      label: sizeLabel(key),
      unit: 'mm',
      warns: now => exceedsS(now, key),
    }),
  )
  // the span's ledger gives it. Without a word he would take it for another reading, and type his own over it
  const limit = reading<Clamp>({ key: 'oppositeCrimping', label: '压接后对边尺寸S', unit: 'mm（允许值）' })
  return [{ title: '压接', fields: [...sizes, limit] }]
}

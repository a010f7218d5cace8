import Big from 'big.js'
import { shallowRef, watch } from 'vue'
import { loading } from '@/core/feedback'
import type { DictItem } from '@/core/helpers'
import type { Circuit } from '@/domain/detection/sameTower'
import type { Check } from '@/kit/form/checks'
import { exact, fixed } from '@/kit/form/decimals'
import { enterInto } from '@/kit/form/entries'
import { type Field, type Member, textOf } from '@/kit/form/fields'
import {
  angleSeconds,
  dropLastPoints,
  type Measurement,
  type Part,
  reading,
  signed,
  trimmed,
  type Verdict,
  verdicts,
} from './measurement'
import { alwaysEmptying, refuse, type Source } from './places'

export const sightings = ['horDistancesm', 'angle1D', 'angle1F', 'angle1M', 'angle2D', 'angle2F', 'angle2M'] as const
export const ranges = ['distancesm', 'angle', 'ddjl', 'bkywgd', 'surveywd'] as const
type Readings = Partial<Record<(typeof sightings | typeof ranges)[number], string>>
type Coded = 'kywType' | 'kywLevel' | 'kywMethod' | 'jckyStatus'

/** How far a conductor clears what it crosses, measured with a theodolite (`sightings`) or a rangefinder (`ranges`). */
export interface Crossing
  extends Measurement, Readings, Partial<Circuit>, Partial<Record<Coded | `${Coded}Name`, string>> {
  voltageGradeName?: string
  kywName?: string
  /** The number of the tower, where another line is crossed. */
  kywGth?: string
  /** The clearance that a stored record came with, maybe without its readings; it goes when one of them is touched. */
  storedClearance?: string
  /**
   * The height whose text was no number. It was emptied, and does not count as 0 like one that is left empty on
   * purpose.
   */
  refused?: string
  /** Rows that are computed. */
  jcDistance?: string
  jkjj?: string
}

// ---- the clearance ----------------------------------------------------------------------------------------------

/** Of an angle. Nothing while one of its parts is missing, and for a sight straight up. */
function tangent(...parts: unknown[]) {
  const degrees = (angleSeconds(...parts)?.toNumber() ?? NaN) / 3600
  const value = Math.tan(degrees * (Math.PI / 180))
  // the last digits are those of floating point: they make tan 45° a little less than 1
  return Math.abs(value) < 1e12 ? Big(value.toPrecision(15)) : undefined
}
export function calculateDcDistance(crossing: Crossing) {
  const distance = exact(crossing.horDistancesm)
  const lower = tangent(crossing.angle1D, crossing.angle1F, crossing.angle1M)
  const upper = tangent(crossing.angle2D, crossing.angle2F, crossing.angle2M)
  return crossing.storedClearance || (distance && lower && upper ? fixed(distance.times(upper.minus(lower)), 3) : '')
}

const metres = (typed?: string) => (textOf(typed).trim() ? exact(typed) : Big(0))
/** As soon as one height is entered, the other counts as 0 while it is empty: a road has no height. */
export function heightBetween({ ddjl, bkywgd, storedClearance, refused }: Crossing) {
  const [wire, crossed] = [metres(ddjl), metres(bkywgd)]
  const begun = (ddjl ?? bkywgd) !== undefined
  return storedClearance || (begun && !refused && wire && crossed ? fixed(wire.minus(crossed), 1) : '')
}

// ---- the verdict ------------------------------------------------------------------------------------------------

const crossingVerdicts = verdicts('1', '0')
export const noRule: Verdict = { code: '2', text: '未配置规程数据', tone: 'warn' }
export const storedVerdict = (code: unknown) => (textOf(code) === noRule.code ? noRule : crossingVerdicts.byCode(code))

/** `protocol` is the least clearance that the rule allows. */
export function judgeClearance(clearance: string, protocol: unknown) {
  const [measured, least] = [exact(clearance), exact(protocol)]
  return measured && (least ? crossingVerdicts.of(measured.gte(least)) : noRule)
}

type RuleKey = Required<Pick<Crossing, 'voltageGrade' | 'kywType' | 'kywLevel'>>
export interface CrossingSource extends Pick<Source, 'dict'> {
  levels(kywType: string): Promise<DictItem[] | undefined>
  /** `undefined` when it could not be had: the crossing then stays without a verdict. */
  rule(key: RuleKey): Promise<{ protocol?: unknown } | undefined>
}

/**
 * Judges the crossing of a form by its rule, which is looked up as soon as there is something to judge. The rule counts
 * only for the type and level that it was asked for, and is not kept in the draft: no crossing is judged by another's
 * rule, or by that of last month.
 */
export function ruleCheck(source: CrossingSource, clearanceOf: (crossing: Crossing) => string) {
  const known = shallowRef<{ key: string; rule?: { protocol?: unknown } }>()
  function keyOf(crossing: Crossing) {
    const { voltageGrade, kywType, kywLevel } = crossing
    return voltageGrade && kywType && kywLevel && clearanceOf(crossing)
      ? JSON.stringify({ voltageGrade, kywType, kywLevel })
      : ''
  }
  const knownFor = (crossing: Crossing) => (known.value?.key === keyOf(crossing) ? known.value : undefined)
  let asked = ''
  async function lookUp(key: string) {
    asked = key
    const rule = key ? await source.rule(JSON.parse(key)) : undefined
    if (key && asked === key) known.value = { key, rule }
  }

  return {
    follow(crossing: () => Crossing) {
      watch(
        () => keyOf(crossing()),
        key => void lookUp(key),
        { immediate: true },
      )
    },
    judge(crossing: Crossing) {
      const rule = knownFor(crossing)?.rule
      return rule && judgeClearance(clearanceOf(crossing), rule.protocol)
    },
    /** A rule that did not come is asked for again before the save. */
    async prepare(crossing: Crossing) {
      if (!knownFor(crossing)?.rule) await loading(() => lookUp(keyOf(crossing)))
    },
    checks: (crossing: Crossing): Check[] => [
      [!clearanceOf(crossing), '无法算出交跨距离，请检查测量数据！'],
      [!knownFor(crossing), '未取得规程数据，请重新提交！'],
    ],
  }
}

// ---- the fields -------------------------------------------------------------------------------------------------

export const mustChoose = { required: true, placeholder: '请选择(必填)' }
const coded = (key: Coded, label: string): Field<Crossing> => ({ key, labelKey: `${key}Name`, label, ...mustChoose })

export const gradeField = <R extends Crossing>(
  source: Pick<Source, 'dict'>,
  empties: readonly Member<R>[],
): Field<R> => ({
  key: 'voltageGrade',
  labelKey: 'voltageGradeName',
  label: '电压等级',
  dict: source.dict('VOLTAGE_GRADE'),
  empties,
  ...mustChoose,
})

/** What is crossed, in the order of the form. Any choice of a type empties the level. */
export function crossedFields({ dict, levels }: CrossingSource) {
  return {
    type: alwaysEmptying<Crossing>({
      ...coded('kywType', '跨越物类型'),
      dict: dict('JCGL_KYW_TYPE'),
      empties: ['kywLevel', 'kywLevelName'],
    }),
    level: {
      ...coded('kywLevel', '跨越物等级'),
      title: '跨越等级',
      offers: async ({ kywType }) => (kywType ? levels(kywType) : refuse('请先选择跨越物类型！')),
    },
    name: { key: 'kywName', label: '跨越物名称', required: true },
    theirTower: { key: 'kywGth', label: '跨越物杆塔号' },
    method: { ...coded('kywMethod', '跨越方式'), dict: dict('JCGL_KYW_METHOD') },
    status: { ...coded('jckyStatus', '跨越状态'), dict: dict('JCGL_KYW_STATUS') },
  } satisfies Record<string, Field<Crossing>>
}

function touched(crossing: Crossing) {
  delete crossing.storedClearance
}

/** Leaves a number of nine digits and two decimals, without a zero before it. */
export const checknum = (text: string) =>
  trimmed(9, 2)(text.replace(/^0(?=[^.])/, '').match(/^\d+\.?\d{0,2}/)?.[0] ?? '')

const angleLabel = (n: 1 | 2) => `仪器至被跨物夹角β${n}`
export const angleField = (n: 1 | 2): Field<Crossing> => ({
  key: `angle${n}D`,
  angle: [`angle${n}F`, `angle${n}M`],
  label: `β${n}`,
})
export function theodoliteParts(clean = trimmed(9, 3)): Part<Crossing>[] {
  const angle = (n: 1 | 2): Part<Crossing> => ({
    title: angleLabel(n),
    folded: false,
    // what is crossed may lie below the instrument
    fields: [
      {
        ...angleField(n),
        signed: true,
        clean: signed(clean),
        changed: touched,
        left: crossing => dropLastPoints(crossing, sightings),
      },
    ],
  })
  const label = '水平距离'
  const missing = '请输入仪器至被测点水平距离！'
  return [
    {
      title: '仪器至被测点',
      fields: [reading({ key: 'horDistancesm', label, unit: 'm', missing, clean, changed: touched })],
    },
    angle(1),
    angle(2),
    { title: '计算结果', fields: [{ key: 'jcDistance', label: '交跨距离', unit: 'm', computed: calculateDcDistance }] },
  ]
}
/** Each part of an angle is asked for by its name. */
export const angleChecks = (crossing: Crossing): Check[] =>
  ([1, 2] as const).flatMap(n =>
    (['D', 'F', 'M'] as const).map((part, at): Check => [
      !exact(crossing[`angle${n}${part}`]),
      `请输入${angleLabel(n)}${'度分秒'[at]}！`,
    ]),
  )

/** A field that is filled again, or left empty on purpose, is refused no more. */
function forgive(crossing: Crossing, key: string) {
  if (crossing.refused === key) crossing.refused = ''
}
/** A height that is no number is emptied when it is left; `noNumber` may say so. */
export function rangefinderFields(noNumber?: (key: 'ddjl' | 'bkywgd') => void): Field<Crossing>[] {
  const height = (key: 'ddjl' | 'bkywgd', label: string): Field<Crossing> => ({
    key,
    label,
    type: 'number',
    unit: 'm',
    placeholder: '请输入',
    required: key === 'ddjl',
    changed(crossing) {
      touched(crossing)
      forgive(crossing, key)
    },
    left(crossing) {
      const isNumber = !!metres(crossing[key])
      forgive(crossing, key)
      if (isNumber) {
        // a field that was left empty on purpose counts as 0 from here on
        crossing[key] = textOf(crossing[key])
      } else {
        enterInto(crossing, { [key]: '', refused: key })
        noNumber?.(key)
      }
    },
  })
  return [
    { key: 'distancesm', label: '仪器距离', type: 'number', unit: 'm' },
    { key: 'angle', label: '仪器角度', type: 'number', unit: '°', signed: true },
    height('ddjl', '导线对地最近距离'),
    height('bkywgd', '被跨物高度'),
    { key: 'jkjj', label: '净空距离', unit: 'm', computed: heightBetween },
    { key: 'surveywd', label: '测量温度', unit: '℃' },
  ]
}

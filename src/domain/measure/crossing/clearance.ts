import Big from 'big.js'
import { shallowRef, watch } from 'vue'
import type { DictItem } from '@/core/dicts'
import { loading } from '@/core/feedback'
import type { Circuit } from '@/domain/detection/sameTower'
import { type Check, exact, fixed, textOf } from '@/kit/form'
import { angleSeconds, type Measurement, type Verdict, verdicts } from '../measurement'
import type { Source } from '../places'

/** What is read off a theodolite. D, F, M: degrees, minutes, seconds. */
export const theodoliteReadings = [
  'horDistancesm',
  'angle1D',
  'angle1F',
  'angle1M',
  'angle2D',
  'angle2F',
  'angle2M',
] as const
/** What is read off a rangefinder. */
export const rangefinderReadings = ['distancesm', 'angle', 'ddjl', 'bkywgd', 'surveywd'] as const
type Readings = Partial<Record<(typeof theodoliteReadings | typeof rangefinderReadings)[number], string>>
export type Coded = 'kywType' | 'kywLevel' | 'kywMethod' | 'jckyStatus'

/**
 * How far a conductor clears what it crosses, measured with a theodolite (`theodoliteReadings`) or a rangefinder
 * (`rangefinderReadings`).
 */
export interface Crossing
  extends Measurement, Readings, Partial<Circuit>, Partial<Record<Coded | `${Coded}Name`, string>> {
  voltageGradeName?: string
  kywName?: string
  /** Where another line is crossed: the number of that line's tower. */
  kywGth?: string
  /**
   * The clearance of a stored record, which may come without readings. It counts until the user changes a reading that
   * the clearance follows from.
   */
  storedClearance?: string
  /**
   * The heights (`ddjl`, `bkywgd`, joined by commas) that the form has emptied, as the user had typed something that is
   * no number. As long as such a height is empty there is no clearance; any other empty height counts as 0.
   */
  refused?: string
  // `jcDistance` and `jkjj` come with a stored row. In a form they are only the keys of computed fields: there the
  // stored clearance stands in `storedClearance`
  /** The clearance by theodolite. */
  jcDistance?: string
  /** The clearance by rangefinder. */
  jkjj?: string
}

// ---- the clearance ----------------------------------------------------------------------------------------------

/** The tangent of an angle; `undefined` while its degrees, minutes or seconds are missing, and for 90°. */
function tangent(...parts: unknown[]) {
  const degrees = (angleSeconds(...parts)?.toNumber() ?? NaN) / 3600
  const value = Math.tan(degrees * (Math.PI / 180))
  // the last digits are those of floating point: they make tan 45° a little less than 1
  return Math.abs(value) < 1e12 ? Big(value.toPrecision(15)) : undefined
}
/** The clearance by theodolite: the stored one, else computed from the distance and the two angles. */
export function calculateDcDistance(crossing: Crossing) {
  if (crossing.storedClearance) return crossing.storedClearance
  const distance = exact(crossing.horDistancesm)
  const lower = tangent(crossing.angle1D, crossing.angle1F, crossing.angle1M)
  const upper = tangent(crossing.angle2D, crossing.angle2F, crossing.angle2M)
  return distance && lower && upper ? fixed(distance.times(upper.minus(lower)), 3) : ''
}

/** The heights that a rangefinder gives: of the conductor, and of what it crosses. */
export type Height = 'ddjl' | 'bkywgd'
export const refusedHeights = ({ refused }: Crossing) => textOf(refused).split(',').filter(Boolean)
function metres(crossing: Crossing, key: Height) {
  if (textOf(crossing[key]).trim()) return exact(crossing[key])
  return refusedHeights(crossing).includes(key) ? undefined : Big(0)
}
/**
 * The clearance by rangefinder: the stored one, else the conductor's height minus that of what it crosses. Once the
 * user has been in one of the two fields, an empty height counts as 0: a road has no height.
 */
export function heightBetween(crossing: Crossing) {
  const { ddjl, bkywgd, storedClearance } = crossing
  if (storedClearance) return storedClearance
  // a field that the user has left empty holds an empty text, one that he has not been in yet `undefined`
  const isBegun = (ddjl ?? bkywgd) !== undefined
  const [wire, crossed] = [metres(crossing, 'ddjl'), metres(crossing, 'bkywgd')]
  return isBegun && wire && crossed ? fixed(wire.minus(crossed), 1) : ''
}

// ---- the verdict ------------------------------------------------------------------------------------------------

const crossingVerdicts = verdicts({ passed: '1', failed: '0' })
export const noRule: Verdict = { code: '2', text: '未配置规程数据', tone: 'warn' }
export const storedVerdict = (code: unknown) => (textOf(code) === noRule.code ? noRule : crossingVerdicts.byCode(code))

/** `protocol` is the least clearance that the rule allows. */
export function judgeClearance(clearance: string, protocol: unknown) {
  const [measured, least] = [exact(clearance), exact(protocol)]
  if (!measured) return undefined
  return least ? crossingVerdicts.of(measured.gte(least)) : noRule
}

type RuleKey = Required<Pick<Crossing, 'voltageGrade' | 'kywType' | 'kywLevel'>>
export interface CrossingSource extends Pick<Source, 'dict'> {
  levels(kywType: string): Promise<DictItem[] | undefined>
  /**
   * `{}`, or an empty `protocol`: there is no rule for such a crossing. `undefined`: the server did not tell whether
   * there is one. A failed request throws.
   */
  rule(key: RuleKey): Promise<{ protocol?: unknown } | undefined>
}

/**
 * Judges the crossing of a form by its rule: the least clearance for its voltage, type and level. The rule is looked up
 * once all three and the clearance are known, and anew when one of the three changes. No draft keeps it, as it may have
 * changed by the time the draft is sent.
 */
export function ruleCheck(source: CrossingSource, clearanceOf: (crossing: Crossing) => string) {
  /** The latest answer. It has no `rule` where the server did not tell whether there is one. */
  const latest = shallowRef<{ key: string; rule?: { protocol?: unknown } }>()
  /** What the rule is looked up by, as JSON; empty while there is nothing to judge. */
  function keyOf(crossing: Crossing) {
    const { voltageGrade, kywType, kywLevel } = crossing
    const canJudge = voltageGrade && kywType && kywLevel && clearanceOf(crossing)
    return canJudge ? JSON.stringify({ voltageGrade, kywType, kywLevel }) : ''
  }
  const latestFor = (crossing: Crossing) => (latest.value?.key === keyOf(crossing) ? latest.value : undefined)
  let askedKey = ''
  async function lookUp(key: string) {
    askedKey = key
    if (!key) return
    const rule = await source.rule(JSON.parse(key))
    if (askedKey === key) latest.value = { key, rule }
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
      const rule = latestFor(crossing)?.rule
      return rule && judgeClearance(clearanceOf(crossing), rule.protocol)
    },
    /** Before a save: asks again for a rule that did not come. */
    async prepare(crossing: Crossing) {
      if (!latestFor(crossing)?.rule) await loading(() => lookUp(keyOf(crossing)))
    },
    /** Call after `prepare`. */
    checks: (crossing: Crossing): Check[] => [
      [!clearanceOf(crossing), '无法算出交跨距离，请检查测量数据！'],
      // the user has changed voltage, type or level since `prepare` asked: the latest answer is for another rule. An
      // answer without a `rule` lets the record through, without a verdict
      [!latestFor(crossing), '未取得规程数据，请重新提交！'],
    ],
  }
}

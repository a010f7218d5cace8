import type Big from 'big.js'
import { timeText } from '@/core/dates'
import { alert, loading } from '@/core/feedback'
import { circuitToTake } from '@/domain/detection/sameTower'
import { type Check, enterInto, exact, type Field, membersOf } from '@/kit/form'
import { loadOnce, orNothing, unrefused } from '@/kit/load'
import { foundationSave } from '../assumed'
import { defineOnlineKind } from '../definition'
import {
  closing,
  farOffInWords,
  isFarOff,
  type Measurement,
  type Part,
  reading,
  shown,
  type Verdict,
  verdicts,
} from '../measurement'
import type { MeasureScreen } from '../measureScreen'
import { alwaysEmptying, lineField, towerField } from '../places'
import { addNames, pickNearTower, server } from '../server'

const legs = ['a', 'b', 'c', 'd'] as const
type Leg = (typeof legs)[number]
type Measured = `${'columnSection' | 'smallOpen'}${Leg}Rel${'' | '2'}` | `anchorHeight${Leg}Rel` | `centerOffset${Leg}`
type Designed = `columnSection${Leg}${'' | '2'}` | `anchorHeight${Leg}` | 'anchorSpacing' | 'djlsjjs'
type Item = 'columnSection' | 'anchorHeight' | 'smallOpen' | 'smallOpen2' | 'centerOffset'

/** What a tower's foundation was designed for. */
export type BasicEngineering = Partial<Record<Designed, string | number>>
/** For each item "1" or "0" under `Flag`, and the legs that fail it under `Type`. */
type Findings = Partial<Record<`${Item}${'Flag' | 'Type'}`, string>>
export interface Foundation extends Measurement, Findings, Partial<Record<Measured, string>> {
  /** The tower's design values: empty when the server has none, absent until it has answered. */
  basicEngineering?: BasicEngineering
  result?: string
}

interface Value {
  key: Measured
  /** Its design value; none where a fixed limit judges it. */
  design?: Designed
}
interface Rule {
  title: string
  /** What is measured at a leg, each with its design value. */
  values(leg: Leg): Value[]
  fails(measured: Big, design: Big): boolean
}
const share = (measured: Big, design: Big) => measured.minus(design).div(design)
/** The bolts must stand closer together than designed, by 0.2 % at least: the design value itself fails. */
const tooWide = (measured: Big, design: Big) => share(measured, design).gt('-0.002')

const rules: Record<Item, Rule> = {
  columnSection: {
    title: '立柱断面尺寸',
    values: leg => [
      { key: `columnSection${leg}Rel`, design: `columnSection${leg}` },
      { key: `columnSection${leg}Rel2`, design: `columnSection${leg}2` },
    ],
    fails: (measured, design) => share(measured, design).lt('-0.01'),
  },
  anchorHeight: {
    title: '地脚螺栓外露高度',
    values: leg => [{ key: `anchorHeight${leg}Rel`, design: `anchorHeight${leg}` }],
    fails: (measured, design) => measured.minus(design).gt(5),
  },
  smallOpen: {
    title: '地脚螺栓小根开S1',
    values: leg => [{ key: `smallOpen${leg}Rel`, design: 'anchorSpacing' }],
    fails: tooWide,
  },
  smallOpen2: {
    title: '地脚螺栓小根开S2',
    values: leg => [{ key: `smallOpen${leg}Rel2`, design: 'djlsjjs' }],
    fails: tooWide,
  },
  centerOffset: {
    title: '螺栓中心对立柱中心偏移',
    values: leg => [{ key: `centerOffset${leg}` }],
    fails: measured => measured.gt(10),
  },
}
const items = Object.keys(rules) as Item[]
const foundationValues = items.flatMap(item => legs.flatMap(leg => rules[item].values(leg).map(({ key }) => key)))

/** A design value of 0 is one that nobody has entered. */
function designOf({ basicEngineering }: Foundation, key: Designed) {
  const design = exact(basicEngineering?.[key])
  return design?.eq(0) ? undefined : design
}
/** `undefined` where the value or its design is missing. */
function valueFails(record: Foundation, item: Item, { key, design }: Value) {
  const measured = exact(record[key])
  // a rule with a fixed limit reads no design value: `measured` only fills its place
  const designed = design ? designOf(record, design) : measured
  return measured && designed && rules[item].fails(measured, designed)
}
/** `undefined` unless the leg has all values that the rule needs. */
function legFails(record: Foundation, item: Item, leg: Leg) {
  const each = rules[item].values(leg).map(value => valueFails(record, item, value))
  return each.includes(undefined) ? undefined : each.includes(true)
}
const legName = (leg: Leg) => `${leg.toUpperCase()}腿`
const failingLegs = (record: Foundation, item: Item) =>
  legs
    .filter(leg => legFails(record, item, leg))
    .map(legName)
    .join(',')
const isJudged = (record: Foundation, item: Item) => legs.some(leg => legFails(record, item, leg) !== undefined)

export const findings = (record: Foundation): Findings =>
  Object.fromEntries(
    items.flatMap(item => [
      [`${item}Flag`, failingLegs(record, item) ? '0' : '1'],
      [`${item}Type`, failingLegs(record, item)],
    ]),
  )

const foundationVerdicts = verdicts({ passed: '1', failed: '0' })
/** One leg that fails one item fails the foundation. Nothing while no leg could be judged at all. */
export const judgeFoundation = (record: Foundation) =>
  items.some(item => isJudged(record, item))
    ? foundationVerdicts.of(!items.some(item => failingLegs(record, item)))
    : undefined
/** Not every foundation has anchor bolts, so no single value is required. */
export function foundationChecks(record: Foundation): Check[] {
  const hasDesign = Object.keys(record.basicEngineering ?? {}).some(key => designOf(record, key as Designed))
  const missing = hasDesign ? '请至少输入一项可判定的实测值！' : `该杆塔没有设计值，请填写${rules.centerOffset.title}！`
  return [[!judgeFoundation(record), missing]]
}
/**
 * Names the legs without any value, those with a column that is too thin, but not judged as its other size or the design
 * of that is missing, and the items of which a value is far off its design.
 */
export function foundationCaveat(record: Foundation) {
  const valuesOf = (leg: Leg) => items.flatMap(item => rules[item].values(leg))
  const isThin = (leg: Leg) =>
    rules.columnSection.values(leg).some(value => valueFails(record, 'columnSection', value) === true)
  const thin = legs.filter(leg => isThin(leg) && legFails(record, 'columnSection', leg) === undefined).map(legName)
  const unmeasured = legs.filter(leg => !valuesOf(leg).some(({ key }) => exact(record[key]))).map(legName)
  const offItems = items.filter(item =>
    legs
      .flatMap(rules[item].values)
      .some(({ key, design }) => design && isFarOff(record[key], record.basicEngineering?.[design])),
  )
  const gap = unmeasured.length ? `${unmeasured.join('、')}未测。` : ''
  const unjudged = thin.length ? `${thin.join('、')}立柱断面偏小，但缺另一尺寸或其设计值，未判定。` : ''
  return gap + unjudged + farOffInWords(offItems.map(item => rules[item].title))
}

/** The items that a stored record has failed, with their legs. */
const faultsOf = (record: Findings) =>
  items.filter(item => record[`${item}Type`]).map(item => `${rules[item].title}：${record[`${item}Type`]}`)

type Look = Partial<Field<Foundation>>
/** A part for each item: its values at each leg, and below them the `result`. `look` adds to a value's field. */
const partsWith = (look: (value: Value, item: Item, leg: Leg) => Look, result: (item: Item) => Field<Foundation>) =>
  items.map((item): Part<Foundation> => {
    const values = legs.flatMap(leg =>
      rules[item].values(leg).map((value, at, { length }) =>
        reading<Foundation>({
          key: value.key,
          label: legName(leg) + (length > 1 ? ` 尺寸${at + 1}` : ''),
          of: rules[item].title,
          required: false,
          ...look(value, item, leg),
        }),
      ),
    )
    return { title: rules[item].title, folded: false, fields: [...values, result(item)] }
  })

function unitOf(record: Foundation, { design }: Value) {
  if (!design || !record.basicEngineering) return 'mm'
  const designed = designOf(record, design)
  return `mm（${designed ? `设计 ${designed}` : '无设计值'}）`
}
function resultOf(record: Foundation, item: Item) {
  if (failingLegs(record, item)) return `${failingLegs(record, item)}不合格`
  return isJudged(record, item) ? '合格' : ''
}
/** The form: each value stands beside its design, and is judged by it. */
export const foundationParts = (record: Foundation) =>
  partsWith(
    (value, item) => ({ unit: unitOf(record, value), warns: now => !!valueFails(now, item, value) }),
    item => ({
      key: `${item}Type`,
      label: '判定',
      computed: now => resultOf(now, item),
      warns: now => !!failingLegs(now, item),
    }),
  )
/**
 * A stored record. Where a leg has failed, the values that are off are marked; those whose design is not known count as
 * off too.
 */
export const storedParts = (record: Foundation) =>
  partsWith(
    (value, item, leg) => ({
      unit: unitOf(record, value),
      warns: () => !!record[`${item}Type`]?.includes(legName(leg)) && valueFails(record, item, value) !== false,
    }),
    item => ({ key: `${item}Type`, label: '不合格', when: () => !!record[`${item}Type`], warns: () => true }),
  )

const askDesign = ({ lineId, towerId }: Foundation, { quiet = false } = {}) =>
  unrefused<BasicEngineering>({
    method: 'get',
    url: '/basicInspect/getBasicEngineering',
    params: { lineId, towerId },
    quiet,
  })
async function getBasicEngineering(record: Foundation, isToldAlready = false) {
  const { towerId } = record
  delete record.basicEngineering
  const design = await askDesign(record)
  if (record.towerId !== towerId) return
  record.basicEngineering = design || {}
  if (!design && !isToldAlready) void alert('温馨提示', '所选杆塔未录入基础工程信息！')
}

async function chooseNearTower(record: Foundation) {
  const tower = await pickNearTower()
  // if two circuits share a tower, only the tower of the main circuit is taken
  if (!tower || !(await circuitToTake(tower.id))) return
  const { id: towerId, towerNo, lineId, lineName } = tower
  // as if chosen in the tower's field, which looks up the rest when a draft comes back
  enterInto(record, { towerId, towerNo, lineId, lineName }, { field: 'towerId' })
  await loading(() => getBasicEngineering(record))
}

const place: Field<Foundation>[] = [
  alwaysEmptying(lineField<Foundation>(() => server.lines(), ['basicEngineering'])),
  { ...towerField(server), changed: record => loading(() => getBasicEngineering(record)) },
]

const storedVerdict = ({ result }: Foundation): Verdict | undefined => foundationVerdicts.byCode(result)

export const foundation = defineOnlineKind<Foundation>('foundation', {
  store: 'basicInspect',
  records: 'basicInspectList',
  titles: { add: '新增基础检查', stored: '基础检查记录' },
  parts: foundationParts,
  measured: () => foundationValues,
  judge: judgeFoundation,
  checks: foundationChecks,
  caveat: foundationCaveat,
  storedVerdict,
  lines: faultsOf,
  defectPage: 'basicInspectDetail',
  online: {
    place,
    chooseNearTower,
    completeStored: (record, { isAgain }) => getBasicEngineering(record, isAgain),
    completeForTask: record => orNothing(getBasicEngineering(record)),
    /** Asks again for a design that did not come. Without signal the record waits for it. */
    prepare: async record => !!record.towerId && !record.basicEngineering && loading(() => getBasicEngineering(record)),
    url: foundationSave,
    params: (record, verdict) => ({
      ...membersOf(record, ['lineId', 'towerId', 'examiner', 'inspectionDate', ...foundationValues]),
      ...findings(record),
      result: verdict?.code,
    }),
  },
})

export function basicInspectDetailCtrl({ item }: { item: Foundation }): MeasureScreen<Foundation> {
  const inspectionDate = item.inspectionDate && timeText(item.inspectionDate)
  const numbers = foundationValues.map(key => [key, exact(item[key])?.toFixed() ?? ''])
  const record: Foundation = { ...item, inspectionDate, ...Object.fromEntries(numbers) }
  const tower = [shown<Foundation>('lineName', '线路名称'), shown<Foundation>('towerNo', '杆塔编号')]
  return {
    title: '基础检查记录',
    loading: loadOnce(async () => {
      const [design] = await Promise.all([orNothing(askDesign(record, { quiet: true })), addNames(record)])
      if (design) record.basicEngineering = design
    }),
    record,
    parts: () => [{ title: '测量位置', fields: tower }, ...storedParts(record), closing],
    verdict: () => storedVerdict(item),
  }
}

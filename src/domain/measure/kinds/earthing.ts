import { confirm, loading, showToastTop } from '@/core/feedback'
import { httpBare, tellFailed } from '@/core/http'
import { circuitFields, circuitMembers } from '@/domain/detection/circuitFields'
import { type Circuit, circuitToTake } from '@/domain/detection/sameTower'
import type { LocalTower } from '@/domain/local/towers'
import { type Check, enterInto, exact, type Field, fixed, membersOf, textOf } from '@/kit/form'
import { orNothing, unlessLost } from '@/kit/load'
import { earthingSave } from '../assumed'
import { defineKind } from '../definition'
import { hasFailed, type Measurement, type Part, reading, shown, verdicts } from '../measurement'
import { anyTowerField, chooseNear, phone, towerOf } from '../phone'
import { inTable } from '../phoneStore'
import { alwaysEmptying, lineField, towerField } from '../places'
import { getTowerData, pickNearTower, server } from '../server'

const legs = ['a', 'b', 'c', 'd'] as const
type Leg = (typeof legs)[number]

/** Ohms at each leg; the members that end in 2 are the rows of the converted values. */
export interface Earthing extends Measurement, Partial<Circuit & Record<`gauged${Leg}` | `gauged${Leg}2`, string>> {
  towerType?: string
  towerTypeStr?: string
  design?: string
  /** The season's coefficient, which raises a reading to what it may be in the driest month. */
  jjxs?: string
  gaugeflag?: string
  examineTime?: string
  /** "1" when the server would let the user delete it, which its list does not offer. */
  deleteFlag?: string
  /** Only on the phone. */
  towerName?: string
  gaugeflagStr?: string
}
const earthingVerdicts = verdicts({ passed: '0', failed: '1' })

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

/** The readings with all that follows from them. */
function earthingValues(earthing: Earthing) {
  const { design, jjxs } = earthing
  const ofLegs = legs.flatMap(leg => [
    [`gauged${leg}`, earthing[`gauged${leg}`]],
    [`gauged${leg}2`, converted(earthing, leg)],
  ])
  return { design, jjxs, ...(Object.fromEntries(ofLegs) as Record<string, string>) }
}

/** For a row of a list: what was stored, and the legs that have failed by it. */
function earthingInWords(row: Earthing) {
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
const hasCoefficient = ({ jjxs }: Earthing) => !!exact(jjxs)?.gte(1)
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
const earthingChecks = (earthing: Earthing): Check[] => [
  [!hasCoefficient(earthing), coefficientFault(earthing) ?? ''],
  [!judgeEarthing(earthing), '请填写有效的数字！'],
]

// ---- with signal ------------------------------------------------------------------------------------------------

/** The tower's design value and season coefficient; nothing when the server has none. */
async function askDzValue(towerId?: string) {
  const url = '/olvuLineResistance/getDsjBytowerId'
  const request = { method: 'get', url, params: { towerId }, quiet: true } as const
  const answer = await httpBare<{ jdDz?: string; jjxs?: string } | undefined>(request)
  return answer ? { design: textOf(answer.jdDz), jjxs: textOf(answer.jjxs) || noTower.jjxs } : undefined
}
/** The same; nothing either when the request has failed, which the user has been told. */
async function getDzValue(towerId?: string) {
  const ask = () => askDzValue(towerId)
  const sayFailed = () => showToastTop('设计值和季节系数获取失败，请手动填写')
  // once more if it fails: nobody at the tower knows them by heart, and a coefficient of 1.4 takes 28 taps on "+"
  return (
    (await ask()
      .catch(ask)
      .catch(failure => tellFailed(failure, sayFailed))) || undefined
  )
}
const noTower = { design: '', jjxs: '0.0', towerType: '' }

/**
 * Asks for the design value, the coefficient and the structure of the record's tower, and enters what comes, unless the
 * user has chosen another tower since. `design` is the request for the first two, which may be under way already;
 * `family` is that of `getTowerData`.
 */
function addTowerData(record: Earthing, design = getDzValue(record.towerId), family?: 'appTowerModify') {
  const { towerId } = record
  function take(values?: Earthing) {
    if (record.towerId === towerId) Object.assign(record, values)
  }
  Object.assign(record, noTower)
  const structure = orNothing(getTowerData(towerId, family)).then(data => data && { towerType: textOf(data.towerProp) })
  return Promise.all([design.then(take), structure.then(take)])
}

/** For a re-check: today's design value and coefficient. Where the server gives none, those of the record stay. */
async function renewValues(record: Earthing) {
  const { design, jjxs } = (await getDzValue(record.towerId)) ?? {}
  if (design) record.design = design
  if (hasCoefficient({ jjxs })) record.jjxs = jjxs
}

async function chooseNearTower(record: Earthing) {
  const tower = await pickNearTower()
  if (!tower) return
  const design = getDzValue(tower.id)
  const circuit = await circuitToTake(tower.id)
  if (!circuit) return
  const { id: towerId, towerNo, lineId, lineName } = tower
  // noted for the tower's field, which looks up the design value when a draft comes back. The draft keeps the circuit
  enterInto(record, { towerId, towerNo, lineId, lineName, ...circuit }, { field: 'towerId' })
  await loading(() => addTowerData(record, design, 'appTowerModify'))
}

const place: Field<Earthing>[] = [
  alwaysEmptying<Earthing>({
    ...lineField<Earthing>(() => server.lines(), circuitMembers),
    changed: record => Object.assign(record, noTower),
  }),
  { ...towerField(server), empties: circuitMembers, changed: record => loading(() => addTowerData(record)) },
  ...circuitFields,
]
const parts = earthingParts({
  key: 'towerType',
  label: '结构类型',
  title: '杆塔结构类型',
  dict: server.dict('TOWER_PROP'),
})

// ---- without signal ---------------------------------------------------------------------------------------------

const ofTower = (tower: LocalTower): Earthing => ({
  towerName: tower.tower_name,
  voltageGrade: tower.voltage_grade,
  design: tower.jd_dz ?? '',
  jjxs: tower.jjxs || '0',
  towerType: tower.towerProp ?? '',
  towerTypeStr: tower.towerPropStr || '未知',
})
const broughtByTower = ['design', 'jjxs', 'towerType', 'towerTypeStr'] as const
const phoneTower = anyTowerField<Earthing>(ofTower, broughtByTower)
const phoneParts = earthingParts({
  key: 'towerTypeStr',
  label: '杆塔类型',
  placeholder: '自动带入',
  computed: record => record.towerTypeStr,
})

const measured = legs.map(leg => `gauged${leg}` as const)
const kept = [...measured, ...legs.map(leg => `gauged${leg}2` as const)]

export const earthing = defineKind<Earthing>('earthing', {
  store: 'olvuLineResistance',
  records: 'detectionClresistanceList',
  asks: { type: '1' },
  read: row => ({
    ...row,
    inspectionDate: row.inspectionDate ?? row.examineTime,
    // the server stores only the code; in a record that was uploaded from a phone, this member holds the tower's name
    isSameTowerName: textOf(row.isSameTower) === '1' ? '是' : '否',
  }),
  complete(rows, { flag }) {
    if (flag === 'deleteTrue') for (const row of rows) row.deleteFlag = '1'
  },
  measured: () => measured,
  judge: judgeEarthing,
  checks: earthingChecks,
  storedVerdict: ({ gaugeflag }) => earthingVerdicts.byCode(gaugeflag),
  lines: earthingInWords,

  online: {
    place,
    parts: () => parts,
    chooseNearTower,
    fresh: noTower,
    completeStored: async (record, { purpose }) => purpose === 'recheck' && renewValues(record),
    completeForTask: record => addTowerData(record),
    /**
     * Asks again for what did not come; what the user has typed stays. Without signal the record waits for the rest. A stored
     * one is not converted anew by what holds today.
     */
    async prepare(record) {
      const { id, towerId } = record
      if (id || !towerId || (record.design && record.towerType && hasCoefficient(record))) return
      const asked = () => Promise.all([unlessLost(askDzValue(towerId)), unlessLost(getTowerData(towerId))])
      const [{ design = '', jjxs } = {}, structure] = await loading(asked)
      record.design ||= design
      record.towerType ||= textOf(structure?.towerProp)
      if (!hasCoefficient(record) && hasCoefficient({ jjxs })) record.jjxs = jjxs
    },
    url: earthingSave,
    params: (record, verdict) => ({
      ...membersOf(record, ['lineId', 'towerId', 'towerType', 'examiner']),
      ...membersOf(record, ['isSameTower', 'supperTowerId', 'supperLineId']),
      ...earthingValues(record),
      type: '1', // the list asks for records of this type
      gaugeflag: verdict?.code,
      examineTime: record.inspectionDate,
    }),
  },

  offline: {
    place: [
      {
        ...lineField<Earthing>(() => phone.lines(), broughtByTower),
        missing: '请选择杆塔！',
        // a new line empties the coefficient: its + and - buttons count from 0 until a tower brings one
        changed(record) {
          record.jjxs ||= '0'
        },
      },
      phoneTower,
    ],
    parts: () => phoneParts,
    chooseNearTower: chooseNear(phoneTower),
    fresh: { jjxs: '0' },
    confirm: verdict => confirm('提示', `测量记录为${hasFailed(verdict) ? '不合格' : '合格'}，确定提交吗？`),
    kept: inTable<Earthing>(
      'olvu_detection_clresistance',
      {
        voltage_grade: ['voltageGrade'],
        line_name: ['lineName', 'supperLineName'],
        tower_id: 'towerId',
        tower_name: ['towerName', 'isSameTowerName'],
        tower_no: 'towerNo',
        office_id: 'deptId',
        examine_time: ['inspectionDate', 'examineTimeStart'],
        tower_type: 'towerType',
        ...Object.fromEntries(
          [...kept, 'design', 'jjxs', 'gaugeflag', 'gaugeflagStr', 'remarks'].map(key => [key, key]),
        ),
      },
      {
        sentIn: 'olvuDetectionClresistanceList',
        latest: 'examine_time',
        saved: (_, verdict) => ({ gaugeflag: verdict?.code, gaugeflagStr: verdict?.text }),
        named: async ({ towerId }) => ({ towerTypeStr: (await towerOf(towerId))?.towerPropStr }),
      },
    ),
    placeFacts: [shown('towerName', '杆塔名称')],
    shows: ([design, ...values]) => [design, ...values.map(part => ({ ...part, folded: false }))],
    url: '/olvuLineResistance/uploadResisRecord',
  },
})

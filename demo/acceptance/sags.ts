/*
 * Answers for the sag of the wires, measured in two ways that are filed under guage '5' and '6'.
 * `spans` tells which pairs of neighbouring towers carry a type of wire, and `designSag` gives the
 * value that a measured sag is held against. The seeded records work from angles or a given sag to
 * deviation, rate and result, while `save` and `upload` take the result as it was sent. In all
 * three a result of '0' marks the measurement as failed.
 */
import type { Answers, Handler } from '../answers'
import { towerDetails } from '../ledger/ledger'
import { addMenus } from '../menus'
import type { Tower, World } from '../world'
import { hoursAgo, inDefects, listOf, named, saveOf, seedMeasurements, uploadOf } from './measurements'
import { newTowers } from './newLine'

addMenus('验收测量', 1110, ['档端法弧垂', 'facheLine'], ['隔档法弧垂', 'fallochiLine'], ['孤立档驰度', 'solitaryLine'])
// The first entry is the member under which a defect brings its measurements along, the second the
// words for them in its remark. Both ways of measuring share the same words.
inDefects[5] = ['facheLineList', '弧垂']
inDefects[6] = ['fallochiLineList', '弧垂']

type Row = Record<string, string>
/**
 * The length belongs to the span that begins at this tower, not to the one that ends there.
 */
const lengthFrom = (tower: Tower) => towerDetails(tower.orders).spanLength

/** The conductors ("3") hang in the first nine spans, the ground wire in six, the optical cable in three. */
const strung: Record<string, number> = { 1: 6, 2: 3, 3: 9 }
/**
 * Each tower is paired with the next one, so type '2' gives the spans 1-2, 2-3 and 3-4. The line
 * needs one tower more than the number of spans, or the last `end` is undefined. An unknown type
 * gives no spans.
 */
function spans(world: World, type: string) {
  const towers = newTowers(world)
  return towers.slice(0, strung[type] ?? 0).map((start, at) => ({ start, end: towers[at + 1] }))
}
/** The sag grows with the square of the span, and with the warmth; the lighter wires are drawn tighter. */
const designSag = (start: Tower, type: string, temperature: number) =>
  ((Number(lengthFrom(start)) ** 2 / (type === '3' ? 14_000 : 17_000)) * (1 + temperature / 400)).toFixed(2)
/** The temperatures from -20 to 40 degrees, as the names of the design sags have them: "sagNumF15" is that at -15. */
const marks = 'F2 F15 F1 F05 0 05 1 15 2 25 3 35 4'.split(' ')

// ---- the records of the first day ---------------------------------------------------------------------------------

const tan = (degrees: number) => Math.tan((degrees * Math.PI) / 180)
/**
 * The sag is the square of the mean of both roots: 4 and 9 give (2 + 3)² / 4 = 6.25. Two equal
 * values give that same value back. Neither may be negative, or the result is NaN.
 */
const sagOf = (a: number, b: number) => (Math.sqrt(a) + Math.sqrt(b)) ** 2 / 4
/**
 * Splits an angle into the members in which a record holds it: 277 minutes as `sag` become sagD
 * '4' and sagF '37', with sagM fixed at '0'.
 */
const angle = (name: string, minutes: number) => ({
  [`${name}D`]: String(Math.floor(minutes / 60)),
  [`${name}F`]: String(minutes % 60),
  [`${name}M`]: '0',
})

seedMeasurements(world => {
  // `at` counts the conductor spans from 0. It also sets the id, the time and the tester, so two
  // seeds of one guage need different spans.
  function seed(guage: string, at: number, measured: number, readings: Row) {
    const { start, end } = spans(world, '3')[at]
    const design = Number(designSag(start, '3', 15))
    // The measured sag is rounded to the eight places in which it is stored, so the deviation
    // agrees with the record.
    const deviation = Number(measured.toFixed(8)) - design
    const rate = Math.abs((deviation / design) * 100)
    const [off, share] = [deviation.toFixed(8), rate.toFixed(8)]
    // Below 2 percent the result is '2', from there to below 2.5 it is '1', and from 2.5 on the
    // record turns it into '0'. With a design sag of 10, a measured 10.22 is off by 2.2 percent
    // and gets '1', while 10.3 gets '0'.
    const passed = rate < 2 ? '2' : '1'
    const userId = at % 2 ? 'u-wangfang' : 'u-yangfan'
    const record = {
      id: `sag-${guage}-${at + 1}`,
      voltageGrade: '110',
      phase: '1',
      inspectionDate: hoursAgo(40 - at * 7),
      towerId: start.id,
      observatoryTower: start.id,
      observationTower: end.id,
      startTowerNo: `${start.towerNo} - ${end.towerNo}`,
      measuredSag: measured.toFixed(8),
      designSag: design.toFixed(8),
      ...readings,
      ...(guage === '5'
        ? { meaTemperature: '15', deviation: off, deviationRate: share, testingPersonnel: userId }
        : { obsTemperature: '15', slipError: off, ratioDeviation: share, testingPersonne: userId }),
      testResults: rate < 2.5 ? passed : '0',
    }
    return named(world, guage, record, record.testResults === '0', userId)
  }
  const details = (at: number) => towerDetails(newTowers(world)[at].orders)
  const ofTower = (at: number) => ({ observationSpan: details(at).spanLength, towerHigh: details(at).nominalHeight })

  // the angles are given in minutes
  function atSpanEnd(at: number, lower: number) {
    const { observationSpan, towerHigh } = ofTower(at)
    // The 3 taken off the tower's height are the 1.5 of the meter and the 1.5 of the insulator
    // below. The 5 degrees are the 300 minutes stored as `verticalAngle`, so these must change
    // together. For a span of 300 and a lower angle of 277 minutes, `b` is about 2.02.
    const [a, b] = [Number(towerHigh) - 3, Number(observationSpan) * (tan(5) - tan(lower / 60))]
    const heights = { meterHigh: '1.5', insulatorLength: '1.5', aValue: a.toFixed(8), bValue: b.toFixed(8) }
    const readings = { ...ofTower(at), ...heights, ...angle('verticalAngle', 300), ...angle('sag', lower) }
    // `b` is used as rounded for `bValue`, so the sag can be worked out again from the record.
    return seed('5', at, sagOf(a, Number(b.toFixed(8))), readings)
  }
  function across(at: number, contact: number) {
    // The near span begins one tower earlier, so `at` has to be 1 or more.
    const [near, far] = [details(at - 1).spanLength, details(at).spanLength]
    // The far angle, 2.5 degrees or 150 minutes, counts over both spans together; the near one, 4
    // degrees or 240 minutes, over the near span alone.
    const [a, b] = [(+near + +far) * (tan(2.5) - tan(contact / 60)), +near * (tan(4) - tan(contact / 60))]
    const angles = { ...angle('nearAngle', 240), ...angle('farAngle', 150), ...angle('contactAngle', contact) }
    return seed('6', at, sagOf(a, b), { direction: '1', nearTowerSpan: near, farTowerSpan: far, ...angles })
  }
  // `measuredSag` is passed among the readings too, which are spread later in the record, so it
  // stays '10.09' instead of being padded to eight places.
  const isolated = (at: number, measuredSag: string) =>
    seed('5', at, Number(measuredSag), { ...ofTower(at), measuredSag, businessType: '1' })
  return [atSpanEnd(0, 277), atSpanEnd(1, 264), across(2, 120), isolated(4, '10.09')]
})

// ---- saves and uploads --------------------------------------------------------------------------------------------

const place = 'voltageGrade lineId phase observatoryTower observationTower'
/**
 * `required` adds to the members that both ways need, and `tester` names the member holding the
 * person who measured, as the two ways spell it differently.
 */
function save(guage: string, required: string, tester: string): Handler {
  const saved = saveOf({
    guage,
    required: `${place} measuredSag ${required}`,
    time: 'inspectionDateStr',
    failed: sent => sent.testResults === '0',
  })
  // The measurement is filed at the tower it was observed from. These two members are set before
  // `saved` runs, since the client sends them under other names.
  return (params, world, call) =>
    saved({ ...params, towerId: params.observatoryTower, examiner: params[tester] }, world, call)
}
/** A phone sends its numbers under names that end in "Str". */
const upload = (guage: string, list: string) =>
  uploadOf((json, world, userId) =>
    json[list]?.map(({ valueA, valueB, voltageGradeStr: _grade, phaseStr: _phase, ...row }: Row) => {
      // Only an ending is cut off: `measuredSagStr` becomes `measuredSag`, and a name without it
      // stays as it is.
      const record = Object.fromEntries(Object.entries(row).map(([key, value]) => [key.replace(/Str$/, ''), value]))
      // The date and the sag are looked for under their shortened names, so this has to come after
      // the renaming.
      const whole = row.id && record.inspectionDate && record.measuredSag && world.tower(row.observatoryTower)
      const stored = { ...record, towerId: row.observatoryTower, aValue: valueA, bValue: valueB }
      // An incomplete row, or one with an unknown tower, yields plain false in its place instead
      // of a measurement.
      return !!whole && named(world, guage, stored, row.testResults === '0', userId)
    }),
  )

export const answers: Answers = {
  'GET /facheLineApp/chooseTower': ({ lineId, type }, world) => ({
    t: spans(world, type)
      .filter(({ start }) => start.lineId === lineId)
      .map(({ start, end }) => ({
        startTowerId: start.id,
        startTowerNo: start.towerNo,
        endTowerId: end.id,
        endTowerNo: end.towerNo,
        spanLengthSt: lengthFrom(start),
        spanLengthEd: lengthFrom(end),
      })),
  }),
  'POST /facheLineApp/getDesignSag'({ startTowerId, endTowerId, type }, world) {
    // Both ends must match a span that carries this type of wire; otherwise `t` is undefined.
    const span = spans(world, type).find(({ start, end }) => start.id === startTowerId && end.id === endTowerId)
    // The temperature comes from the place in `marks`: the first is 0 * 5 - 20 = -20, the eighth 7
    // * 5 - 20 = 15. The marks must therefore stay in order, in steps of five degrees.
    const sags = span && marks.map((mark, at) => [`sagNum${mark}`, Number(designSag(span.start, type, at * 5 - 20))])
    return { t: sags && Object.fromEntries(sags) }
  },
  'POST /fallochiLineApp/selectPreTower'({ lineId, towerNo }, world) {
    const towers = newTowers(world).filter(tower => tower.lineId === lineId)
    // For the first tower the index becomes -1 and for an unknown one -2; neither exists in the
    // array, so no length is sent.
    const before = towers[towers.findIndex(tower => tower.towerNo === towerNo) - 1]
    return { t: before && { spanLength: lengthFrom(before) } }
  },

  'POST /facheLineApp/list': listOf(
    '5',
    (record, { businessType }) => (record.businessType === '1') === (businessType === '1'),
  ),
  'POST /facheLineApp/save': save('5', 'meaTemperature', 'testingPersonnel'),
  'POST /facheLineApp/uploadTubLineRecord': upload('5', 'facheLineList'),

  'POST /fallochiLineApp/list': listOf('6'),
  'POST /fallochiLineApp/save': save('6', 'obsTemperature nearTowerSpan farTowerSpan testResults', 'testingPersonne'),
  'POST /fallochiLineApp/uploadTubLineRecord': upload('6', 'fallochiLineList'),
}

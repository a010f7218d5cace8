/*
 * Keeps measured crossing distances under code "9", with the readings nested in the record under
 * jckyRanging or jckyRecord. Samples, saves and phone uploads all pass through crossing, which
 * joins the header to its readings, adds the names and takes the verdict from ifhg. Because of the
 * nesting, saves have a handler of their own here, but it ends in the shared keep, which stores
 * the record and tells the listeners.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { decoded, lacking } from '../detection/saves'
import { levels } from '../ledger/crossings'
import { addMenus } from '../menus'
import { baseData } from '../offline/baseData'
import { extendWorld, labelOf, type World } from '../world'
import { hoursAgo, inDefects, keep, listOf, measured, named, seedMeasurements, uploadOf } from './measurements'

addMenus('验收测量', 1130, ['验收交叉跨越', 'detectionJcky'])
inDefects[9] = ['detectionJckyList', '交叉跨越距离']
// labelOf finds a level by its code alone, so the levels of the separate groups are joined into
// one flat list.
extendWorld(({ dictionaries }) => {
  dictionaries.JCGL_KYW_LEVEL = Object.values(levels).flat()
})

type Row = Record<string, string>
type Part = 'jckyRanging' | 'jckyRecord'
const dictionaries = {
  voltageGrade: 'VOLTAGE_GRADE',
  kywType: 'JCGL_KYW_TYPE',
  kywLevel: 'JCGL_KYW_LEVEL',
  kywMethod: 'JCGL_KYW_METHOD',
  jckyStatus: 'JCGL_KYW_STATUS',
}
/** A crossing with its names, and under `part` its readings. */
function crossing(world: World, header: Row, part: Part, readings: Row) {
  const { surveyuser, surveydateStr, dangerId, ifhg } = readings
  const { empName, office } = world.person(surveyuser)!
  // Each coded member gains a label beside it: kywLevel "21" stays and kywLevelName is added.
  const names = Object.entries(dictionaries).map(([key, type]) => [`${key}Name`, labelOf(world, type, header[key])])
  const record = {
    ...header,
    ...Object.fromEntries(names),
    isSameTowerName: { 0: '否', 1: '是' }[header.isSameTower],
    office: { id: office.id, name: office.name },
    jckyid: header.id,
    inspectionDate: surveydateStr,
    dangerId,
    [part]: { ...readings, jckyid: header.id, surveyuserName: empName },
  }
  // An ifhg of "0" is a failure, so of the two samples cross-2 fails and cross-1 passes.
  return named(world, '9', record, ifhg === '0', surveyuser)
}

seedMeasurements(world => {
  const over = { voltageGrade: '110', kywMethod: '1', jckyStatus: '1', isSameTower: '0' }
  const road = { id: 'cross-1', towerId: 'l-ds-003', ...over, kywType: '2', kywLevel: '21', kywName: '青银高速' }
  const line = { id: 'cross-2', towerId: 'l-ds-005', ...over, kywType: '1', kywLevel: '13', kywName: '35kV山前线' }
  // The angles agree with the sample's jcDistance: 50 × (tan 15°30′ − tan 5°) ≈ 9.492.
  const angles = { angle1D: '5', angle1F: '0', angle1M: '0', angle2D: '15', angle2F: '30', angle2M: '0' }
  const sighted = { id: 'sight-1', horDistancesm: '50', ...angles, jcDistance: '9.492', ifhg: '1' }
  // Here jkjj is ddjl less bkywgd: 14.8 − 12.2 = 2.6.
  const ranged = {
    id: 'range-1',
    distancesm: '42.5',
    angle: '27',
    ddjl: '14.8',
    bkywgd: '12.2',
    jkjj: '2.6',
    ifhg: '0',
  }
  return [
    crossing(world, road, 'jckyRanging', { ...sighted, surveyuser: 'u-yangfan', surveydateStr: hoursAgo(27) }),
    crossing(world, line, 'jckyRecord', { ...ranged, surveyuser: 'u-wangfang', surveydateStr: hoursAgo(6) }),
  ]
})

const ofHeader = 'voltageGrade lineId towerId kywType kywLevel kywName kywMethod jckyStatus'
const ofReadings = { jckyRanging: 'horDistancesm angle1D angle2D jcDistance', jckyRecord: 'ddjl jkjj' }

const saveOf =
  (part: Part): Handler =>
  (params, world) => {
    const sent = Object.entries(decoded(params, `kywName kywGth supperLineName ${part}.remarks ${part}.surveywd`))
    const header = Object.fromEntries(sent.filter(([key]) => !key.includes('.')))
    // Cuts off the prefix and its dot, so jckyRecord.ddjl becomes ddjl. A member dotted under
    // another prefix lands in neither the header nor the readings.
    const readings = Object.fromEntries(
      sent.filter(([key]) => key.startsWith(`${part}.`)).map(([key, value]) => [key.slice(part.length + 1), value]),
    )
    const refusal = lacking(header, ofHeader) || lacking(readings, `${ofReadings[part]} ifhg surveyuser surveydateStr`)
    if (refusal) return refusal
    const earlier = measured(world, '9').find(one => one.record.id === header.id)
    // A sent id must belong to a stored crossing; without an id the save makes a new one.
    if ((header.id && !earlier) || !world.tower(header.towerId)) return no('保存失败，记录或杆塔不存在')
    const withId = (row: Row) => ({ ...row, id: row.id || world.newId() })
    // The header needs its id before crossing runs, because the readings copy it as jckyid.
    keep(world, crossing(world, withId(header), part, withId(readings)), earlier)
    return yes(undefined, '1')
  }

export const answers: Answers = {
  'POST /detectionJcky/list': listOf('9'),
  'POST /detectionJcky/save': saveOf('jckyRanging'),
  'POST /detectionJcky/saveRecode': saveOf('jckyRecord'),
  'GET /detectionJcky/getJckyProtocolConfig': ({ voltageGrade, kywType, kywLevel }, world) => ({
    t: baseData(world).olvuJckyConfigs.find(
      rule => rule.voltageGrade === voltageGrade && rule.kywType === kywType && rule.kywLevel === kywLevel,
    ),
  }),
  'POST /detectionJcky/uploadJckyRecord': uploadOf((batch, world, surveyuser) =>
    batch.jckyList?.map((header: Row) => {
      const part = header.type === '1' ? 'jckyRanging' : 'jckyRecord'
      // Headers and readings come in separate lists, jckyRangingList and jckyRecordList, and are
      // joined by the header's id.
      const readings = batch[`${part}List`]?.find((row: Row) => row.jckyid === header.id)
      if (!readings || lacking(readings, ofReadings[part]) || !world.tower(header.towerId)) return false
      // Spread after the readings, so the header's verdict and time and the uploading user win
      // over members of the same name in the row.
      const survey = { ifhg: header.result, surveyuser, surveydateStr: header.beginInspectionDate }
      return crossing(world, header, part, { ...readings, ...survey })
    }),
  ),
}

/*
 * Builds sample data for the offline measurement screens, kind by kind. The list screens get rows
 * for the phone's tables from `rows`; the detail screens get an `item` that `itemOf` puts together
 * from the server's example record and what only the phone has. `ofEach` turns a kind into two
 * pairs of state name and sample, and `samples` makes one table of the pairs.
 */
import { type KindName, kindNames, measurementKinds } from '@/domain/measure/measurementKinds'
import { exampleOf } from '../../../demo/acceptance/measurements'
import type { World } from '../../../demo/world'
import type { Rows, Samples } from '../../../test/samples'
import type { screens } from './screens'

const create_date = '2026-10-16 10:20:00'
/**
 * The theodolite's ranging row points to this id through `jckyid`, so the two tables stay linked
 * when the id is changed here.
 */
const row = { id: 'row-1', create_date, tower_id: 'l-ds-002' }
const clamp = { status: '1', install_phase: '0', welding_size: '34.9', opposite_crimping: '34.6', is_qualified: '2' }
const converted = { gaugeda2: '9.940', gaugedb2: '11.200', gaugedc2: '9.100', gaugedd2: '9.800' }
/**
 * The figures agree with each other: (18.68382394 - 18) / 18 gives 0.0379902189, a deviation of
 * 3.79902189 percent. Change them together.
 */
const sag = { measured_sag: '18.68382394', design_sag: '18.00000000', deviation_rate: '3.79902189', test_results: '0' }
/** What waits on the phone. */
const rows: Partial<Record<KindName, Rows>> = {
  theodolite: {
    olvu_detection_jcky: [{ ...row, kyw_type: '2', kyw_level: '21', kyw_name: '青银高速', cl_type: '1', result: '1' }],
    olvu_detection_jckyranging: [{ id: 'readings-1', jckyid: row.id, hor_distancesm: '50', jc_distance: '9.382' }],
  },
  conductorClamp: { olvu_tube_line: [{ ...row, ...clamp, tower_id: 'span-l-ds-001' }] },
  earthing: {
    olvu_detection_clresistance: [
      { id: row.id, line_name: '110kV东山线', tower_no: '002', design: '15', ...converted, examine_time: create_date },
    ],
  },
  slant: { olvu_tower_slant: [{ ...row, total_offset: '155.00', offset_rate: '3.5', result: '2' }] },
  spanEnd: {
    olvu_fache_line: [
      { id: row.id, create_date, observatory_tower: 'l-ds-002', observation_tower: 'l-ds-003', phase: '1', ...sag },
    ],
  },
  subSpans: {
    olvu_time_span_record_real: ['79.4', '119', '112.6', '79.9'].map((s_distance, at) => ({
      id: `real-${at}`,
      create_date,
      time_span_id: 'span-l-ds-001',
      result: '2',
      s_name: String(at + 1),
      s_distance,
    })),
  },
}

const onSpan = { towerNo: '001 - 002', phaseStr: 'A相', temperature: '15' }
const fitting = { towerNo: '001 - 002', voltageGrade: '110kV', checkType: '1' }
/** What a measurement has on the phone, and not in the server's record. */
const more: Partial<Record<KindName, object>> = {
  theodolite: { clType: '1', deptName: '输电运维二班' },
  earthing: { towerName: '110kV东山线001号杆塔', towerTypeStr: '直线' },
  conductorClamp: fitting,
  conductorSleeve: fitting,
  groundClamp: fitting,
  groundSleeve: fitting,
  slant: { pylonHeight: '44', towerTypeStr: '直线' },
  spanEnd: onSpan,
  crossSpan: onSpan,
  subSpans: { towerNo: '001 -- 002', subSpans: [{ sName: '1', sDistance: '80' }], real0: '79.4' },
}
/**
 * Later spreads win: the fields of the record's part are lifted to the top level over those of the
 * record, and what `more` holds goes over both. A kind without an entry in `more` adds nothing,
 * because undefined may be spread.
 */
function itemOf(world: World, code: KindName) {
  const record = exampleOf(world, measurementKinds[code])
  return { ...record, ...record[measurementKinds[code].part ?? ''], ...more[code] }
}
// where kinds share a screen, the first of them is shown
const ofEach = [...kindNames].reverse().flatMap(code => {
  // `Object.fromEntries` keeps the last entry of a repeated name, hence the reversed order: when
  // the first and third kind share a list, the third is written first and the first replaces it.
  // The names are copied beforehand, since `reverse` would turn round the shared array itself.
  const { phoneList, phoneDetail, tied } = measurementKinds[code]
  return [
    [phoneList, { downloaded: true, rows: rows[code], params: tied }],
    [phoneDetail, { downloaded: true, params: (world: World) => ({ item: itemOf(world, code) }) }],
  ]
})
/**
 * A kind that lacks a list or detail screen has no state name, and its pair is dropped here;
 * otherwise it would become a sample called "undefined". The cast is needed because
 * `Object.fromEntries` loses the names of the keys.
 */
export const samples = Object.fromEntries(ofEach.filter(([state]) => state)) as Samples<typeof screens>

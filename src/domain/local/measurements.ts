import { account, context } from '@/core/context'
import { qavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { makeId } from '@/core/ids'
import { table } from '@/core/tables'
import { spans } from './spans'
import { towers } from './towers'

// The measurements of a new line that were taken without signal. A row stays until the server has it.

/** A table of one kind: its columns are texts, as they were typed, and each row is somebody's. */
function measurementTable<const Column extends string>(name: string, columns: readonly Column[]) {
  const texts = Object.fromEntries(columns.map(column => [column, 'text'])) as Record<Column, 'text'>
  const owned = { id: 'id', user_id: 'text', account: 'text' } as const
  return table(name, { ...owned, ...texts }, { indexes: [['id'], ['account']] })
}
/** The condition that finds the user's own rows. */
export const mine = () => ({ account: account() })
/** What every new row gets. */
export const stamps = (create_date = getNowFormatDate()) => ({
  id: makeId(),
  ...mine(),
  user_id: context.user.id,
  dept_id: context.user.deptId,
  create_date,
})
export const newestFirst = (column = 'create_date') => ({ order: `${column} DESC, rowid DESC` })

/**
 * How many measurements wait, by the screen that the menu opens for them. A crossing with its readings counts as one, and
 * so does a span with its stretches.
 */
export async function measurementsWaiting() {
  const ofFitting = (status: string) => tubeLines.count({ ...mine(), status })
  const stretches = await spanReals.all(mine())
  return {
    offline_jckyList: await crossings.count(mine()),
    offline_addTubeLine: await ofFitting('1'),
    offline_addTubeLinexj: await ofFitting('2'),
    offline_addTubeLinedn: await ofFitting('3'),
    offline_addTubeLinedj: await ofFitting('4'),
    ysResistanceRecord_Offline: await resistances.count(mine()),
    offline_towerSlantList: await slants.count(mine()),
    offline_facheLineList: await spanEndSags.count(mine()),
    offline_fallochiLineList: await crossSpanSags.count(mine()),
    offline_timeSpanList: new Set(stretches.map(row => `${row.time_span_id} ${row.create_date}`)).size,
  }
}

// prettier-ignore
export const resistances = measurementTable('olvu_detection_clresistance', [
  'voltage_grade', 'line_name', 'tower_id', 'tower_name', 'tower_no', 'office_id', 'design', 'examine_time', 'tower_type',
  'gaugeda', 'gaugedb', 'gaugedc', 'gaugedd', 'gaugeflag', 'gaugeflagStr', 'gaugeda2', 'gaugedb2', 'gaugedc2', 'gaugedd2',
  'jjxs', 'remarks',
])

// prettier-ignore
export const slants = measurementTable('olvu_tower_slant', [
  'line_id', 'tower_id', 'fornt_offset', 'lateral_offset', 'total_offset', 'lr_direction', 'size_direction',
  'offset_rate', 'is_pour', 'result', 'create_date', 'remarks', 'dept_id',
])

// prettier-ignore
/** A row for each stretch of a span; those of one measurement have the same span and time. */
export const spanReals = measurementTable('olvu_time_span_record_real', [
  'time_span_id', 's_distance', 's_name', 'result', 'remarks', 'dept_id', 'create_date',
])

// prettier-ignore
const ofCrossing = [
  'line_id', 'tower_id', 'kyw_type', 'kyw_level', 'kyw_name', 'kyw_method', 'jcky_status', 'is_same_tower',
  'supper_tower_linename', 'supper_tower_lineid', 'supper_tower_no', 'supper_tower_id', 'kyw_gth', 'remarks', 'dept_id',
  'create_date',
] as const
/** The readings of a crossing name it in `jckyid`. `cl_type` names the instrument: "1" theodolite, "2" rangefinder. */
export const crossings = measurementTable('olvu_detection_jcky', [...ofCrossing, 'sfsk', 'cl_type', 'result'])
// prettier-ignore
export const sightReadings = measurementTable('olvu_detection_jckyranging', [
  'jckyid', 'hor_distancesm', 'angle1_d', 'angle1_f', 'angle1_m', 'angle2_d', 'angle2_f', 'angle2_m', 'jc_distance',
  'status', 'surveyuser', 'remarks', 'dept_id', 'create_date',
])
// prettier-ignore
export const rangeReadings = measurementTable('olvu_detection_jckyrecord', [
  'jckyid', 'distancesm', 'angle', 'ddjl', 'bkywgd', 'jkjj', 'ifhg', 'surveyuser', 'surveywd', 'voltage_grade',
  ...ofCrossing,
])

// prettier-ignore
/** Clamps and sleeves; `tower_id` is the id of a span. */
export const tubeLines = measurementTable('olvu_tube_line', [
  'status', 'line_id', 'tower_id', 'install_phase', 'install_line', 'install_position', 'spacer_distance', 'clamp_outle',
  'overhang_clamped', 'opposite_crimping', 'welding_size', 'is_qualified', 'remarks', 'dept_id', 'create_date',
  'welding_left', 'welding_rigt', 'welding_up', 'welding_down', 'welding_leftu', 'welding_rigtu', 'welding_leftd',
  'welding_rigtd', 'welding_leftm', 'welding_rigtm', 'welding_leftmu', 'welding_rigtmu', 'welding_leftmd', 'welding_rigtmd',
])

// prettier-ignore
const sagColumns = [
  'voltage_grade', 'line_id', 'phase', 'observatory_tower', 'observation_tower', 'measured_sag', 'design_sag',
  'test_results', 'inspection_date', 'remarks', 'dept_id', 'create_date',
] as const
// prettier-ignore
export const spanEndSags = measurementTable('olvu_fache_line', [
  ...sagColumns, 'observation_span', 'tower_high', 'mea_temperature', 'meter_high', 'insulator_length',
  'vertical_angle_d', 'vertical_angle_f', 'vertical_angle_m', 'sag_d', 'sag_f', 'sag_m', 'a_value', 'b_value',
  'deviation', 'deviation_rate', 'testing_personnel',
])
// prettier-ignore
export const crossSpanSags = measurementTable('olvu_fallochi_line', [
  ...sagColumns, 'direction', 'near_tower_span', 'far_tower_span', 'near_angle_d', 'near_angle_f', 'near_angle_m',
  'far_angle_d', 'far_angle_f', 'far_angle_m', 'contact_angle_d', 'contact_angle_f', 'contact_angle_m',
  'obs_temperature', 'slip_error', 'ratio_deviation', 'testing_personne',
])

// ---- what the forms choose from ---------------------------------------------------------------------------------

/** The lines under acceptance among the user's towers; with a grade, those of that voltage. */
export const newLines = (voltageGrade?: string) =>
  qavdb.all<{ lineId: string; lineName: string }>(
    `SELECT DISTINCT line_id AS lineId, line_name AS lineName FROM ${towers.name}
      WHERE user_id = ? AND line_status = '3' ${voltageGrade ? 'AND voltage_grade = ?' : ''} ORDER BY line_name`,
    [context.user.id, ...(voltageGrade ? [voltageGrade] : [])],
  )
// a tower may have come with several groups
export const towersOfLine = (lineId: string) =>
  towers.select('WHERE user_id = ? AND line_id = ? GROUP BY id ORDER BY tower_no', [context.user.id, lineId])

export const linesOfSpans = () =>
  qavdb.all<{ lineId: string; lineName: string }>(
    `SELECT line_id AS lineId, line_name AS lineName FROM ${spans.name}
      WHERE user_id = ? GROUP BY line_id ORDER BY line_name`,
    [context.user.id],
  )

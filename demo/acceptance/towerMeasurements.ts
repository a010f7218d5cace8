/*
 * Serves three kinds of measurement made at a single tower, each filed under its own guage: '8',
 * '2' and '1'. Seeds give each kind records that passed and one that failed. Saved and uploaded
 * records are judged by the result or flag sent with them, not by their numbers, and `named`
 * receives that verdict along with the record.
 */
import type { Answers } from '../answers'
import { addMenus } from '../menus'
import { hoursAgo, inDefects, isPlace, listOf, named, saveOf, seedMeasurements, uploadOf } from './measurements'

// Bolts, slant and earthing.

addMenus('验收测量', 1100, ['螺栓紧固率', 'boltRate'], ['杆塔倾斜', 'towerSlant'], ['验收接地电阻', 'lineResistance'])

// The key is the guage; a defect raised by a failed measurement reads from here where to put its
// measurements and what to call them.
inDefects[8] = ['boltRateList', '螺栓紧固率']
inDefects[2] = ['towerSlantList', '杆塔倾斜']
inDefects[1] = ['detectionClresistanceList', '接地电阻']

type Row = Record<string, string>
/**
 * The id is built with two zeros before the number, so it fits the pattern of three digits only up
 * to index 8.
 */
const at = (prefix: string, index: number) => ({
  id: `${prefix}-${index + 1}`,
  towerId: `l-ds-00${index + 1}`,
  inspectionDate: hoursAgo(50 - index * 11),
})
/**
 * The two testers take turns, beginning with `u-yangfan` at index 0.
 */
const who = (index: number) => (index % 2 ? 'u-wangfang' : 'u-yangfan')

seedMeasurements(world => [
  ...['98.5', '99', '95.2', '97', '100'].map((boltrate, index) => {
    // Only the 95.2 fails; 97 itself still passes.
    const failed = Number(boltrate) < 97
    return named(world, '8', { ...at('bolt', index), boltrate, result: failed ? '2' : '1' }, failed, who(index))
  }),
  ...[
    ['60', '25', '65.00', '1.6', '1'],
    ['124', '93', '155.00', '3.5', '2'],
  ].map(([forntOffset, lateralOffset, totalOffset, offsetRate, result], index) => {
    const readings = { lrDirection: '1', sizeDirection: '2', forntOffset, lateralOffset, isPour: '2' }
    const record = { ...at('slant', index), ...readings, totalOffset, offsetRate, result }
    return named(world, '2', record, result === '2', who(index))
  }),
  ...[
    [7.1, 8, 6.5, 7],
    [9.2, 11.4, 9, 8.8],
  ].map((ohms, index) => {
    // The place in the row picks the letter: the first value, 7.1, gives gaugeda '7.1' and
    // gaugeda2 '9.940'. The factor is the same 1.4 that the record states as `jjxs`.
    const legs = ohms.flatMap((value, leg) => [
      [`gauged${'abcd'[leg]}`, String(value)],
      [`gauged${'abcd'[leg]}2`, (value * 1.4).toFixed(3)],
    ])
    // The index doubles as the flag, '0' for the first record and '1' for the failed second. This
    // fits the numbers: 8 * 1.4 = 11.2 stays below the design value of 15, while 11.4 * 1.4 =
    // 15.96 exceeds it.
    const values = { towerType: '1', design: '15', jjxs: '1.4', ...Object.fromEntries(legs), gaugeflag: String(index) }
    return named(world, '1', { ...at('earth', index), ...values }, index === 1, who(index))
  }),
])

export const answers: Answers = {
  'POST /boltRate/list': listOf('8'),
  'POST /boltRate/save': saveOf({
    guage: '8',
    required: 'lineId towerId boltrate result examiner',
    time: 'inspectionDateStr',
    // The rate is not compared again, so the limit used for the seeds has no say here.
    failed: sent => sent.result === '2',
  }),

  'POST /olvuTowerSlant/list': listOf('2'),
  'POST /olvuTowerSlant/save': saveOf({
    guage: '2',
    required: 'lineId towerId forntOffset lateralOffset isPour result',
    time: 'inspectionDateStr',
    failed: sent => sent.result === '2',
  }),
  'POST /olvuTowerSlant/uploadTowerSlantRecord': uploadOf(({ towerSlantList }, world, userId) =>
    towerSlantList?.map((row: Row) => {
      const { id, towerId, lrDirection, sizeDirection, isPour, result, remarks, createDateStr: inspectionDate } = row
      // `forntOffsetStr` is stored as `forntOffset`, and the others likewise; a number that was
      // not sent stays undefined.
      const numbers = ['forntOffset', 'lateralOffset', 'totalOffset', 'offsetRate'].map(key => [key, row[`${key}Str`]])
      const record = { id, towerId, lrDirection, sizeDirection, isPour, result, remarks, inspectionDate }
      // The row needs an id, a date and a place the world knows; its numbers are not checked.
      const whole = id && inspectionDate && isPlace(world, towerId)
      return !!whole && named(world, '2', { ...record, ...Object.fromEntries(numbers) }, result === '2', userId)
    }),
  ),

  'POST /olvuLineResistance/list': listOf('1', (_, { type }) => type === '1'),
  'POST /olvuLineResistance/save': saveOf({
    guage: '1',
    required: 'lineId towerId design jjxs gaugeda gaugedb gaugedc gaugedd gaugeflag',
    time: 'examineTime',
    // For earthing the verdict is in `gaugeflag`, where '1' means failed.
    failed: sent => sent.gaugeflag === '1',
  }),
  'POST /olvuLineResistance/uploadResisRecord': uploadOf(({ olvuDetectionClresistanceList: rows }, world, userId) =>
    // a phone sends the names of the measured line and tower in the members of the partner circuit
    rows?.map(({ supperLineName: _line, isSameTowerName: _tower, examineTimeStart: inspectionDate, ...row }: Row) => {
      const whole = row.id && inspectionDate && isPlace(world, row.towerId)
      // The date is put back under the name the other records use, as it was taken out of the row
      // above. An incomplete row yields false.
      return !!whole && named(world, '1', { ...row, inspectionDate }, row.gaugeflag === '1', userId)
    }),
  ),
}

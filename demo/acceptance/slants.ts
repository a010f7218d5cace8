/*
 * Serves the slant measurements of towers, filed under guage '2', and seeds one that passed and
 * one that failed. Seeded, saved and uploaded records all count as failed when their result is
 * '2'; the offsets themselves are not judged here.
 */
import type { Answers } from '../answers'
import { addMenus } from '../menus'
import { hoursAgo, inDefects, isPlace, listOf, named, saveOf, seedMeasurements, uploadOf } from './measurements'

addMenus('验收测量', 1101, ['杆塔倾斜', 'towerSlant'])
inDefects[2] = ['towerSlantList', '杆塔倾斜']

// Each total is the diagonal of its two offsets: √(60² + 25²) = 65 and √(124² + 93²) = 155.
seedMeasurements(world =>
  [
    { forntOffset: '60', lateralOffset: '25', totalOffset: '65.00', offsetRate: '1.6', result: '1' },
    { forntOffset: '124', lateralOffset: '93', totalOffset: '155.00', offsetRate: '3.5', result: '2' },
  ].map((readings, index) => {
    // The second record gets `slant-2`, tower `l-ds-002` and a time 39 hours back.
    const made = { id: `slant-${index + 1}`, towerId: `l-ds-00${index + 1}`, inspectionDate: hoursAgo(50 - index * 11) }
    const record = { ...made, lrDirection: '1', sizeDirection: '2', isPour: '2', ...readings }
    return named(world, '2', record, readings.result === '2', index % 2 ? 'u-wangfang' : 'u-yangfan')
  }),
)

export const answers: Answers = {
  'POST /olvuTowerSlant/list': listOf('2'),
  'POST /olvuTowerSlant/save': saveOf({
    guage: '2',
    required: 'lineId towerId forntOffset lateralOffset isPour result',
    time: 'inspectionDateStr',
    failed: sent => sent.result === '2',
  }),
  'POST /olvuTowerSlant/uploadTowerSlantRecord': uploadOf(({ towerSlantList }, world, userId) =>
    towerSlantList?.map((row: Record<string, string>) => {
      const { id, towerId, lrDirection, sizeDirection, isPour, result, remarks, createDateStr: inspectionDate } = row
      // The four numbers arrive with "Str" at the end of their names and are stored without it.
      const numbers = ['forntOffset', 'lateralOffset', 'totalOffset', 'offsetRate'].map(key => [key, row[`${key}Str`]])
      const record = { id, towerId, lrDirection, sizeDirection, isPour, result, remarks, inspectionDate }
      // A row without id, date or known place becomes false.
      const whole = id && inspectionDate && isPlace(world, towerId)
      return !!whole && named(world, '2', { ...record, ...Object.fromEntries(numbers) }, result === '2', userId)
    }),
  ),
}

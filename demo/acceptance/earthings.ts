/*
 * Keeps the earthing resistances of tower legs under code "1". It seeds two towers, one passed and
 * one failed, and leaves the list and the save to the shared store. Phone uploads bring other
 * member names, so they are reshaped here first.
 */
import type { Answers } from '../answers'
import { addMenus } from '../menus'
import { hoursAgo, inDefects, isPlace, listOf, named, saveOf, seedMeasurements, uploadOf } from './measurements'

addMenus('验收测量', 1102, ['验收接地电阻', 'lineResistance'])
inDefects[1] = ['detectionClresistanceList', '接地电阻']

seedMeasurements(world =>
  [
    [7.1, 8, 6.5, 7],
    [9.2, 11.4, 9, 8.8],
  ].map((ohms, index) => {
    const made = { id: `earth-${index + 1}`, towerId: `l-ds-00${index + 1}`, inspectionDate: hoursAgo(50 - index * 11) }
    // Each leg gives its reading and that reading times jjxs: 7.1 at the first leg becomes gaugeda
    // "7.1" and gaugeda2 "9.940".
    const legs = ohms.flatMap((value, leg) => [
      [`gauged${'abcd'[leg]}`, String(value)],
      [`gauged${'abcd'[leg]}2`, (value * 1.4).toFixed(3)],
    ])
    const values = { towerType: '1', design: '15', jjxs: '1.4', ...Object.fromEntries(legs), gaugeflag: String(index) }
    // The second tower fails at leg b, where 11.4 × 1.4 = 15.96 is above the design value of 15.
    return named(world, '1', { ...made, ...values }, index === 1, index % 2 ? 'u-wangfang' : 'u-yangfan')
  }),
)

export const answers: Answers = {
  'POST /olvuLineResistance/list': listOf('1', (_, { type }) => type === '1'),
  'POST /olvuLineResistance/save': saveOf({
    guage: '1',
    required: 'lineId towerId design jjxs gaugeda gaugedb gaugedc gaugedd gaugeflag',
    time: 'examineTime',
    failed: sent => sent.gaugeflag === '1',
  }),
  'POST /olvuLineResistance/uploadResisRecord': uploadOf(({ olvuDetectionClresistanceList: rows }, world, userId) =>
    // a phone sends the names of the measured line and tower in the members of the partner circuit
    rows?.map(
      ({
        supperLineName: _line,
        isSameTowerName: _tower,
        examineTimeStart: inspectionDate,
        ...row
      }: Record<string, string>) => {
        const whole = row.id && inspectionDate && isPlace(world, row.towerId)
        // A row without an id, a time or a known place gives false, and the whole batch is
        // refused.
        return !!whole && named(world, '1', { ...row, inspectionDate }, row.gaugeflag === '1', userId)
      },
    ),
  ),
}

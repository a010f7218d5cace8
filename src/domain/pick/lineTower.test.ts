/*
 * Checks how a voltage grade, a line and a tower are chosen one after the other, and where their
 * lists come from. The first tests drive the three fields on a plain record with stubbed lists,
 * the later ones give faked server replies or, with the network off, tower rows written to the
 * phone's database. Those that need a user sign in first, since the stored rows carry that user's
 * id.
 */
import { expect, test } from 'vitest'
import { choices, closeChoices, tapChoice } from '../../../test/choices'
import { answer, client, settled, signIn, toasts } from '../../../test/client'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { towers } from '@/domain/local/towers'
import { server } from '@/domain/measure/server'
import { fill } from '@/kit/form/fields'
import { askLines, companyPlaces, linesInService, placeFields } from './lineTower'

/**
 * Lays `given` over a blank record. `tap` fills this same object, so a test can compare `record`
 * after the taps.
 */
function place(given: object) {
  signIn()
  const record = { grade: '', line: '', lineName: '', tower: '', towerNo: '', span: '', ...given }
  const [grade, line, tower] = placeFields<typeof record>({
    source: {
      // The value is the first character of the label: '甲线' has the value '甲'.
      lines: async () => ['甲线', '乙线', '新线'].map(label => ({ label, value: label[0] })),
      // Line '新' has no towers. Any other has one, named after it: '甲' gives '甲1'.
      towers: async lineId => (lineId === '新' ? [] : [{ label: '001', value: `${lineId}1` }]),
    },
    follows: true,
    grade: { key: 'grade', label: '' },
    line: { key: 'line', labelKey: 'lineName', label: '' },
    tower: { key: 'tower', labelKey: 'towerNo', label: '', empties: ['span'] },
  })
  async function tap(level: 'grade' | 'line' | 'tower') {
    await settled(fill({ grade, line, tower }[level], record))
  }
  return { record, tap }
}
/**
 * Has to agree with the stubbed lists, or choosing '甲线' again would count as a change.
 */
const filled = { grade: '500', line: '甲', lineName: '甲线', tower: '甲1', towerNo: '001', span: '300' }
/**
 * `span` goes with the tower because the tower field names it in `empties`.
 */
const noTower = { tower: '', towerNo: '', span: '' }

// A new grade empties line and tower, another line only the tower, and the same line nothing.
test.each([
  ['grade', '220kV', { grade: '220', line: '', lineName: '', ...noTower }],
  ['line', '乙线', { ...filled, line: '乙', lineName: '乙线', ...noTower }],
  ['line', '甲线', filled],
] as const)('as the %s, %s keeps only what still holds, and opens the next choice', async (level, label, left) => {
  const { record, tap } = place(filled)
  await tap(level)
  await tapChoice(label)
  await closeChoices()
  expect(record).toEqual(left)
})

// The last case has a line but no grade: the tower asks only for the line, so the empty list is
// reached.
test.each([
  ['line', {}, '请先选电压等级！'],
  ['tower', { grade: '500' }, '请先选线路！'],
  ['tower', { line: '新' }, '该线路下没有杆塔'],
] as const)('no %s is offered for %o', async (level, given, said) => {
  await place(given).tap(level)
  expect(choices()).toBeUndefined()
  expect(feedback.overlays.at(-1)?.text).toBe(said)
})

// The id is `id` under `lineList` but `xlid` under `t`. A null `t` gives undefined, not an empty
// list.
test.each([
  [{ lineList: [{ id: '1', lineName: '甲线' }] }, [{ value: '1', label: '甲线' }]],
  [{ t: [{ xlid: '1', lineName: '甲线' }] }, [{ value: '1', label: '甲线' }]],
  [{ status: '1', t: null }, undefined],
])('the lines of %o', async (reply, lines) => {
  signIn()
  answer('GET /olvuDetectionJcky/getAllLine', () => reply)
  expect(await askLines({ method: 'get', url: '/olvuDetectionJcky/getAllLine' })).toEqual(lines)
})

test('a refusal does not pass for a line without towers', async () => {
  signIn()
  answer('GET /olvuDetectionJcky/getAllTower', () => ({ status: '9', flag: '无权查看该线路' }))
  await expect(linesInService.towers('l-qd')).rejects.toThrow()
  expect(toasts()).toEqual(['无权查看该线路'])
})

test.each([
  ['in service', linesInService],
  ['of the company', companyPlaces],
])('without signal the lines %s, and their towers, are those on the phone', async (_, places) => {
  signIn()
  client.network = 'none'
  const line = { user_id: context.user.id, line_id: 'l-qd', line_name: '220kV泉东线', voltage_grade: '220' }
  // One tower row is enough for both lists, as it also carries the columns of its line.
  await qavdb.transaction([towers.insert({ ...line, id: 't-3', tower_no: '003', tower_name: '003' })])
  expect(await places.lines('220')).toEqual([{ value: 'l-qd', label: '220kV泉东线' }])
  expect(await places.towers('l-qd')).toEqual([{ value: 't-3', label: expect.stringContaining('003') }])
})

test('without signal a new line, and its towers, can be chosen for a measurement', async () => {
  signIn()
  client.network = 'none'
  const line = { user_id: context.user.id, line_id: 'l-ds', line_name: '110kV东山线', line_status: '3' }
  await qavdb.transaction([towers.insert({ ...line, id: 't-16', tower_no: '016' })])
  expect(await server.lines()).toEqual([{ lineId: 'l-ds', lineName: '110kV东山线' }])
  expect(await server.towers('l-ds')).toMatchObject([{ id: 't-16', towerNo: '016' }])
})

import { expect, test } from 'vitest'
import { changesIn, withChanges } from './changes'

const opened = {
  remarks: '',
  grade: '一般',
  clearance: '6.1',
  at: { lat: 36, lon: 117 },
  tower: { id: 't1', no: '001' },
  photos: ['a'],
}
type Form = Partial<typeof opened>

test.each<[string, (form: Form) => unknown, Form, Form]>([
  ['a member that was changed wins', form => (form.remarks = '锈蚀'), { remarks: '已处理' }, { remarks: '锈蚀' }],
  [
    'all others are those of today',
    form => (form.remarks = '锈蚀'),
    { grade: '严重' },
    { remarks: '锈蚀', grade: '严重' },
  ],
  [
    'a member that was taken out stays gone',
    form => delete form.clearance,
    { clearance: '5.9' },
    { clearance: undefined },
  ],
  ['within an object too', form => (form.at!.lat = 35), { at: { lat: 36, lon: 118 } }, { at: { lat: 35, lon: 118 } }],
  [
    'another tower counts as a whole',
    form => (form.tower = { id: 't2', no: '002' }),
    { tower: { id: 't1', no: '1' } },
    { tower: { id: 't2', no: '002' } },
  ],
  ['a list counts as a whole', form => form.photos!.push('b'), { photos: ['c'] }, { photos: ['a', 'b'] }],
])('%s', (_, change, meanwhile, expected) => {
  const form: Form = structuredClone(opened)
  change(form)
  const changes = changesIn(form, opened)
  const today = { ...opened, ...meanwhile }
  const before = structuredClone(today)
  expect(withChanges(today, JSON.parse(JSON.stringify(changes)))).toEqual({ ...today, ...expected })
  expect(today, 'what is laid under stays as it is').toEqual(before)
})

test('what belongs to the entries is kept with them, at any depth', () => {
  const form = { record: { time: 'Monday', reading: '0.2', tower: 't1' } }
  const changes = changesIn(form, { record: { time: 'Monday', reading: '', tower: 't1' } }, ['time'])
  expect(withChanges({ record: { time: 'Thursday', reading: '', tower: 't1' } }, changes)).toEqual(form)
})

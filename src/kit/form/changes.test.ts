import { expect, test } from 'vitest'
import { type Change, changesIn } from './changes'

const opened = {
  remarks: '',
  grade: '一般',
  clearance: '6.1',
  at: { lat: 36, lon: 117 },
  tower: { id: 't1', no: '001' },
  photos: ['a'],
}
type Form = Partial<typeof opened>

test.each<[string, (form: Form) => unknown, Change[]]>([
  ['nothing', () => {}, []],
  ['a member', form => (form.remarks = '锈蚀'), [[['remarks'], '锈蚀']]],
  ['a member that was taken out', form => delete form.clearance, [[['clearance']]]],
  ['a member of an object', form => (form.at!.lat = 35), [[['at', 'lat'], 35]]],
  ['another tower', form => (form.tower = { id: 't2', no: '001' }), [[['tower'], { id: 't2', no: '001' }]]],
  ['a list', form => form.photos!.push('b'), [[['photos'], ['a', 'b']]]],
])('changed is %s', (_, change, expected) => {
  const form: Form = structuredClone(opened)
  change(form)
  expect(changesIn(form, opened)).toEqual(expected)
})

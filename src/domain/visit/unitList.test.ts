import { expect, test } from 'vitest'
import { chooseUnits } from './unitList'

const catalogue = [1, 2, 3].map(value => ({ label: `部位${value}`, value, required: value === 3 ? 1 : undefined }))

test.each([
  ["the company's order, those of the way first", { before: '2', after: '3, 1' }, '2< 3! 1'],
  ['one that is named twice', { before: '2', after: '2,1' }, '2< 1'],
  ['nothing chosen', {}, '1 2 3!'],
  ['a choice from another catalogue', { before: '1', after: '71,72' }, '1< 2 3!'],
])('%s', (_case, choice, units) => {
  const written = chooseUnits(catalogue, choice).map(
    unit => unit.value + (unit.beforeQiandao === '1' ? '<' : '') + (unit.required === '1' ? '!' : ''),
  )
  expect(written.join(' ')).toBe(units)
})

test('without a catalogue photos can still be taken', () => {
  expect(chooseUnits([], {})).toMatchObject([{ label: '拍照', value: '1' }])
})

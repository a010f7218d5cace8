import { expect, test } from 'vitest'
import { contains } from './contains'

test.each([
  ['220kV泉东线012号', ' 220kv泉东 ', true],
  ['220kV泉东线012号', '０１２', true],
  ['220kV泉东线012号', '013', false],
  [undefined, '012', false],
])('%s, searched for "%s": %s', (name, typed, isFound) => {
  expect(contains(name, typed)).toBe(isFound)
})

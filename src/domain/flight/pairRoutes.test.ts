import { expect, test } from 'vitest'
import { pairRoutes } from './pairRoutes'

/** "a>b" shares its structure with b; "+" has a route. */
function tower(text: string) {
  const [towerId, ttshIds] = text.replace('+', '').split('>')
  const uploadDateStr = text.includes('+') ? '2024-05-11' : undefined
  return { towerId, tower_name: towerId.toUpperCase(), ttshFlag: ttshIds ? '1' : '0', ttshIds, uploadDateStr }
}

test.each([
  ['single towers', 'a+ b+', ['a A', 'b B'], []],
  ['of two routes the closing one', 'a>b+ b>a+', ['b B\nA'], []],
  ['else the opening one, under both names', 'a>b+ b>a', ['a B\nA'], []],
  ['a single tower within a pair', 'a>b+ c+ b>a+', ['c C', 'b B\nA'], []],
  ['a group that names the tower itself', 'a>a,b+ b>a,b', ['a B\nA'], []],
  ['a circuit alone', 'a>b+ c+', ['c C'], ['a']],
  ['a pair within a circuit alone', 'a>b+ c>d+ d>c', ['c D\nC'], ['a']],
  ['pairs in the order of the lines', 'a>b+ c>d+ b>a d>c', ['a B\nA', 'c D\nC'], []],
])('%s', (_case, chosen, entries, unpaired) => {
  const paired = pairRoutes(chosen.split(' ').map(tower))!
  expect(paired.entries.map(entry => `${entry.towerId} ${entry.tower_name}`)).toEqual(entries)
  expect(paired.unpaired.map(one => one.towerId)).toEqual(unpaired)
})
test.each(['a+ b', 'c+ a>b b>a'])('a structure without a route stops all: %s', chosen => {
  expect(pairRoutes(chosen.split(' ').map(tower))).toBeUndefined()
})

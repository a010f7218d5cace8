import { expect, test } from 'vitest'
import { judgeBolts } from './bolts'

test.each([
  ['96.99', '2'],
  ['97', '1'],
  ['97.00', '1'],
  ['999.99', '1'],
  ['', '2'],
  ['九十八', undefined],
  ['.', undefined],
  [undefined, undefined],
])('a bolt rate of %j gives %s', (boltrate, code) => expect(judgeBolts({ boltrate })?.code).toBe(code))

import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { monthStrip, turned } from './monthStrip'

test.each([
  ['2019-3', -1, '2018-9'],
  ['2019-3', 1, '2019-9'],
  ['2019-9', -1, '2019-3'],
  ['2019-9', 1, '2020-3'],
  ['2019-10', -1, '2019-4'],
  ['2019-12', 1, '2020-6'],
] as const)('from %s by %i half-years to %s', (from, halves, to) => {
  const [year, month] = from.split('-').map(Number)
  expect(Object.values(turned(year, month, halves)).join('-')).toBe(to)
})

test('a strip opens on the month that another was turned to, not on one that was only looked at', () => {
  Object.assign(context, { time_year: 2024, time_month: 3 })
  const changed = vi.fn()
  const strip = monthStrip(changed)
  expect(strip.months).toEqual([1, 2, 3, 4, 5, 6])
  strip.choose(5)
  expect([strip.time, monthStrip(changed).time]).toEqual(['2024-5', '2024-3'])
  strip.TurnRight()
  expect([strip.months[0], strip.time, monthStrip(changed).time]).toEqual([7, '2023-11', '2023-11'])
  expect(changed).toHaveBeenCalledTimes(2)
})

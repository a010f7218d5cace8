import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { openScreen } from '../../../test/client'
import { monthStrip, turned } from './monthStrip'

const opened = (...options: Parameters<typeof monthStrip>) => openScreen(() => monthStrip(...options)).ctrl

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

test.each([
  [false, '2023-9', '2024-3'],
  [true, '2023-12', '2024-1'],
])('a strip that remembers the half-year, turning to its edge: %s', (turnsToEdge, back, forth) => {
  Object.assign(context, { time_year: 2024, time_month: 3 })
  const strip = opened(undefined, { remembersHalf: true, turnsToEdge })
  strip.TurnRight()
  const next = () => opened().time
  expect({ turned: strip.time, next: next() }).toEqual({ turned: back, next: '2023-12' })
  strip.TurnLeft()
  expect({ turned: strip.time, next: next() }).toEqual({ turned: forth, next: '2024-6' })
})

test('a strip turns from its own year, whatever another was turned to since it was opened', () => {
  Object.assign(context, { time_year: 2024, time_month: 3 })
  const [strip, other] = [opened(undefined, { remembersHalf: true }), opened()]
  for (let turn = 0; turn < 4; turn++) other.TurnRight()
  strip.TurnRight()
  expect(strip.time).toBe('2023-9')
})

test('a strip opens on the month that another was turned to, not on one that was only looked at', () => {
  Object.assign(context, { time_year: 2024, time_month: 3 })
  const changed = vi.fn()
  const strip = opened(changed)
  expect(strip.months).toEqual([1, 2, 3, 4, 5, 6])
  strip.choose(5)
  expect({ chosen: strip.time, next: opened().time }).toEqual({ chosen: '2024-5', next: '2024-3' })
  strip.TurnRight()
  expect({ chosen: strip.time, next: opened().time }).toEqual({ chosen: '2023-11', next: '2023-11' })
  expect(strip.months[0]).toBe(7)
  expect(changed).toHaveBeenCalledTimes(2)
})

test('on the next day a strip opens on the month of that day again', () => {
  vi.setSystemTime(new Date(2026, 11, 28))
  opened(undefined, { remembersTap: true }).TurnLeft()
  expect(opened().time).toBe('2027-6')
  vi.setSystemTime(new Date(2026, 11, 29))
  expect(opened().time).toBe('2026-12')
})

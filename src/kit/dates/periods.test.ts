import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { dayRange } from './dayRange'
import { weekStrip } from './weekStrip'

beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 2, 3, 10) }))
afterEach(() => vi.useRealTimers())

test.each([
  ['first', '2026-03-04', '2026-02-25'],
  ['last', '2026-02-26', '2026-02-19'],
] as const)('a week with today %s keeps its cell when it is turned', (today, second, weekBefore) => {
  const strip = weekStrip({ today })
  expect(strip.day).toBe('2026-03-03')
  strip.choose(1)
  expect(strip.day).toBe(second)
  strip.TurnRight()
  expect(strip.day).toBe(weekBefore)
})

test('a range never runs backwards, and a picker that is left changes nothing', async () => {
  const changed = vi.fn()
  const range = dayRange({ since: 'month', changed })
  const pick = async (end: 'from' | 'to', day?: string) => {
    const picked = range.pick(end)
    feedback.popups.at(-1)!.done(day)
    await picked
    return range
  }
  expect(await pick('to')).toMatchObject({ from: '2026-03-01', to: '2026-03-03' })
  expect(await pick('to', '2026-02-10')).toMatchObject({ from: '2026-02-10', to: '2026-02-10' })
  expect(await pick('from', '2026-01-05')).toMatchObject({ from: '2026-01-05', to: '2026-02-10' })
  expect(changed).toHaveBeenCalledTimes(2)
})

test('independent ends open on today, may run backwards, and refuse their barred days', async () => {
  const range = dayRange({ since: 'month', independent: true, refuses: { to: ['2016-03-16'] } })
  const pick = async (end: 'from' | 'to', day: string) => {
    const picked = range.pick(end)
    const { props, done } = feedback.popups.at(-1)!
    done(day)
    await picked
    return { opensOn: props.value, from: range.from, to: range.to }
  }
  const today = '2026-03-03'
  expect(await pick('from', '2026-04-01')).toEqual({ opensOn: today, from: '2026-04-01', to: today })
  expect(await pick('to', '2016-03-16'), 'barred').toEqual({ opensOn: today, from: '2026-04-01', to: today })
  expect(await pick('from', '2016-03-16')).toEqual({ opensOn: '2026-04-01', from: '2016-03-16', to: today })
})

test.each([
  [7, '2026-03-02', '2026-03-06'],
  [8, '2026-03-09', '2026-03-13'],
])('the work week on March %i', (day, from, to) => {
  vi.setSystemTime(new Date(2026, 2, day))
  expect(dayRange({ since: 'workweek' })).toMatchObject({ from, to })
})

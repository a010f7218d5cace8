import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { resumes } from '@/core/screens'
import { openScreen } from '../../../test/client'
import { dayRange } from './dayRange'
import { monthStrip } from './monthStrip'
import { weekStrip } from './weekStrip'

beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 2, 3, 10) }))

test.each([
  ['first', '2026-03-04', '2026-02-25'],
  ['last', '2026-02-26', '2026-02-19'],
] as const)('a week with today %s keeps its cell when it is turned', (today, second, weekBefore) => {
  const strip = openScreen(() => weekStrip({ today })).ctrl
  expect(strip.day).toBe('2026-03-03')
  strip.choose(1)
  expect(strip.day).toBe(second)
  strip.TurnRight()
  expect(strip.day).toBe(weekBefore)
})

test('a range never runs backwards, and a picker that is left changes nothing', async () => {
  const changed = vi.fn()
  const range = openScreen(() => dayRange({ since: 'month', changed })).ctrl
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
  const options = { since: 'month', independent: true, refuses: { to: ['2016-03-16'] } } as const
  const range = openScreen(() => dayRange(options)).ctrl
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
  expect(openScreen(() => dayRange({ since: 'workweek' })).ctrl).toMatchObject({ from, to })
})

test('what was left open overnight goes on to the new day and month, and what the user has chosen stays', async () => {
  vi.setSystemTime(new Date(2026, 11, 31, 17))
  Object.assign(context, { time_year: undefined, time_month: undefined })
  const changed = vi.fn()
  const week = openScreen(() => weekStrip({ changed })).ctrl
  const [month, chosenMonth] = openScreen(() => [monthStrip(changed), monthStrip(changed)]).ctrl
  const [soFar, ownStart] = openScreen(() => [1, 2].map(() => dayRange({ since: 'month', changed }))).ctrl
  const ownDay = openScreen(() => dayRange({ startSetsBoth: true, changed })).ctrl
  await chosenMonth.choose(11)
  await chosenMonth.choose(12)
  for (const [range, day] of [
    [ownStart, '2026-12-20'],
    [ownDay, '2026-12-31'],
  ] as const) {
    const picked = range.pick('from')
    feedback.popups.at(-1)!.done(day)
    await picked
  }
  changed.mockClear()
  vi.setSystemTime(new Date(2027, 0, 1, 8))
  for (let looks = 0; looks < 2; looks++) resumes.tell()
  expect([week.day, month.time, chosenMonth.time]).toEqual(['2027-01-01', '2027-1', '2026-12'])
  expect(soFar).toMatchObject({ from: '2027-01-01', to: '2027-01-01' })
  expect(ownStart).toMatchObject({ from: '2026-12-20', to: '2027-01-01' })
  expect(ownDay).toMatchObject({ from: '2026-12-31', to: '2026-12-31' })
  expect(changed).toHaveBeenCalledTimes(4)
  expect(openScreen(monthStrip).ctrl.time).toBe('2027-1')
})

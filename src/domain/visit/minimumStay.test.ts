import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { minimumStay } from './minimumStay'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 4, 6, 10, 10, 0) }))
const stayOf = (...given: Parameters<typeof minimumStay>) => effectScope().run(() => minimumStay(...given))!

test.each([
  ['2026-05-06 10:00:00', 1800, '距离签退还有20分0秒'],
  ['2026-05-06 10:09:55', 70, '距离签退还有1分5秒'],
  ['2026-05-06 09:00:00', 1800, ''],
  ['2026-05-06 10:20:00', 60, '距离签退还有1分0秒'],
  ['2026-05-06 10:20:00', 0, ''],
  [undefined, 1800, ''],
])('checked in at %s with %i seconds to stay: "%s"', (since, seconds, text) => {
  expect(stayOf(since, seconds).text).toBe(text)
})

test("a check-in by a clock that is ahead of this phone's counts down from now", () => {
  const stay = stayOf('2026-05-06 10:20:00', 60)
  vi.advanceTimersByTime(20_000)
  expect(stay.left).toBe(40)
})

test('it starts with the check-in and follows the clock, also when timers have slept', () => {
  const since = ref<string>()
  const stay = stayOf(since, 300)
  since.value = '2026-05-06 10:10:00'
  vi.advanceTimersByTime(1000)
  expect(stay.left).toBe(299)
  vi.setSystemTime(new Date(2026, 4, 6, 10, 15, 0))
  vi.advanceTimersByTime(1000)
  expect(stay.left).toBe(0)
  expect(vi.getTimerCount()).toBe(0)
})

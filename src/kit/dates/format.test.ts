import { expect, test, vi } from 'vitest'
import { format, spokenDays, spokenSpan, spokenTime } from './format'

test.each([
  ['yyyy-MM-dd hh:mm:ss', '2024-03-05 14:07:09'],
  ['yy/M/d h', '24/3/5 14'],
  ['yyyy-MM-dd HH:mm', '2024-03-05 HH:07'],
  ['q S', '1 45'],
  ['ddd d', '05 d'],
])('%s is written %s', (pattern, text) => expect(format(new Date(2024, 2, 5, 14, 7, 9, 45), pattern)).toBe(text))

test.each([
  ['2026-01-01 07:09:31', '今天 07:09'],
  ['2025-12-31 23:59', '昨天 23:59'],
  ['2026/01/02', '明天'],
  ['2026-03-05 00:00:00', '03-05'],
  ['2025-12-30 10:20:00', '2025-12-30 10:20'],
  [new Date(2026, 0, 1, 17, 24).getTime(), '今天 17:24'],
  ['2026-01-01 - 2026-01-05', '2026-01-01 - 2026-01-05'],
  ['08:00-10:00', '08:00-10:00'],
  [undefined, ''],
])("on new year's day %s is %s", (time, said) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 20) })
  expect(spokenTime(time)).toBe(said)
})

test.each([
  ['2026-01-01', '2026-01-09', '今天 至 01-09'],
  ['2026-01-02', '2026-01-02', '明天'],
  ['2026-01-09', undefined, '01-09'],
])('from %s to %s is %s', (from, to, said) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 20) })
  expect(spokenDays(from, to)).toBe(said)
})

test.each([
  ['2026-01-01 09:01:00', '2026-01-01 09:40:00', '今天 09:01 - 09:40'],
  ['2025-12-31 09:01:00', '2026-01-01 09:40:00', '昨天 09:01 - 今天 09:40'],
  ['2025-12-31 09:01:00', '2026-01-01 09:01:00', '昨天 09:01 - 今天 09:01'],
  ['2026-01-01 09:01:00', undefined, '今天 09:01'],
  [undefined, '2026-01-01 09:40:00', '今天 09:40'],
])('a flight from %s to %s is %s', (from, to, said) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 20) })
  expect(spokenSpan(from, to)).toBe(said)
})

import { beforeEach, expect, test, vi } from 'vitest'
import {
  clockNow,
  dayOrToday,
  displayDate,
  getLastDateOfMonth,
  getLastDayOfMonth,
  getNowDate,
  getNowFormatDate,
  readDate,
  timeText,
} from './dates'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 1, 5, 9, 5, 3) }))

test('today and now as the servers take them', () => {
  expect([getNowFormatDate(), clockNow()]).toEqual(['2024-02-05 09:05:03', '09:05:03'])
  expect(getNowFormatDate(Number.NaN)).toBe('2024-02-05 09:05:03')
  expect(getNowDate()).toBe('2024-02-05')
  expect([getLastDateOfMonth(), getLastDayOfMonth(2024, 2), getLastDayOfMonth(2023, 2)]).toEqual(['2024-02-29', 29, 28])
})

test.each([
  [new Date(2023, 11, 31, 23, 59, 1), '2023-12-31 23:59:01'],
  [new Date(2023, 11, 31).getTime(), '2023-12-31 00:00:00'],
  ['2023-12-31 7:08:09', '2023-12-31 07:08:09'],
  ['2023/1/2', '2023-01-02 00:00:00'],
  // a record without a date that can be read is not of now
  ['2023年12月3日', '2023年12月3日'],
  ['2023-02-31', '2023-02-31'],
  [undefined, ''],
])('%s is written %s', (value, text) => {
  expect(timeText(value)).toBe(text)
})

test('only a missing day is today', () => {
  expect([undefined, '2023/1/2', '2023年1月'].map(dayOrToday)).toEqual(['2024-02-05', '2023-01-02', '2023年1月'])
})

test('text that is no date reads as none', () => {
  expect([readDate(undefined), readDate(null), readDate(''), readDate({})]).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})

test.each([
  ['2024-02-05', '今天'],
  ['2024-02-06 00:00:00', '明天'],
  ['2024-02-04', '2024-02-04'],
  ['2024-02-05 08:00:00', '2024-02-05 08:00:00'],
  ['待定', '待定'],
])('%s is shown as %s', (value, shown) => {
  expect(displayDate(value)).toBe(shown)
})

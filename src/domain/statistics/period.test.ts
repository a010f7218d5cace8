import { expect, test, vi } from 'vitest'
import { resumes } from '@/core/screens'
import { openScreen } from '../../../test/client'
import { lastPeriod, publishPeriod, statisticsPeriod } from './period'

test.each([
  ['nobody has chosen', { begin: '2026-01-01', end: '2026-12-31' }, { begin: '2027-01-01', end: '2027-01-04' }],
  ['begins on a chosen day', { begin: '2026-11-05', end: '2026-12-31' }, { begin: '2026-11-05', end: '2027-01-04' }],
  ['ends on a chosen day', { begin: '2026-01-01', end: '2026-12-20' }, { begin: '2026-01-01', end: '2026-12-20' }],
])('in the new year a period that %s', (_, old, now) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 31, 17) })
  publishPeriod(old)
  const { range } = openScreen(() => statisticsPeriod(() => {})).ctrl
  expect(range).toEqual(old)
  vi.setSystemTime(new Date(2027, 0, 4, 8))
  resumes.tell()
  expect([range, lastPeriod()]).toEqual([now, now])
})

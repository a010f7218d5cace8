/*
 * Runs the managers' board against prepared answers and checks its rows after the first load,
 * after the app comes back on a later day, and after one request fails. The controller loads as
 * soon as it is created, so answers for the first load are set before `opened` and answers for a
 * second load after it.
 */
import { expect, test, vi } from 'vitest'
import { resumes } from '@/core/screens'
import { answer, askedAll, failure, opened, settled, signIn } from '../../../test/client'
import { boardCtrl } from './indexForManagers'

test.each(['dishi', 'province'] as const)('the board of %s counts troubles and defects', async board => {
  signIn('liuyang')
  answer(`POST /${board}/dangerStatistics`, ({ type }) => ({
    dangerCount: type === '1' ? 7 : 9,
    dangerTodayCount: 2,
    dangerTodayFinishCount: 1,
  }))
  const ctrl = await opened(() => boardCtrl(board))
  const shown = ctrl.rows.map(({ group, counters }) =>
    Object.fromEntries(Object.entries(group.counters).map(([field, label]) => [label, counters?.[field]])),
  )
  // The first four groups make other requests. 跟踪 repeats 总数, 7 or 9, because `load` copies
  // `dangerCount` into `follow`.
  expect(shown.slice(4)).toEqual([
    { 总数: 7, 跟踪: 7, 今日新增: 2, 今日完成: 1 },
    { 总数: 9, 跟踪: 9, 今日新增: 2, 今日完成: 1 },
  ])
  expect(askedAll(`POST /${board}/dangerStatistics`).map(seen => seen.params.type)).toEqual(['1', '2'])
})

test('a board that was open overnight counts the new day', async () => {
  vi.setSystemTime(new Date(2026, 11, 21, 17))
  signIn('liuyang')
  const ctrl = await opened(() => boardCtrl('dishi'))
  answer('POST /dishi/dangerStatistics', () => ({ dangerTodayCount: 0 }))
  vi.setSystemTime(new Date(2026, 11, 22, 8))
  await settled(resumes.tell())
  expect(ctrl.rows.at(-1)!.counters?.dangerTodayCount).toBe(0)
})

test('a group that fails keeps its counters and ends the refresh all the same', async () => {
  signIn('liuyang')
  const ctrl = await opened(() => boardCtrl('dishi'))
  // `load` replaces a row's counters only once an answer has come, so these must outlast the
  // failure.
  const before = ctrl.rows[0].counters
  answer('POST /dishi/personStatistics', failure)
  ctrl.pulled.value = true
  await ctrl.loadData()
  expect(ctrl.pulled.value).toBe(false)
  expect(ctrl.rows[0]).toMatchObject({ failed: true, counters: before })
})

/*
 * Checks the channel statistics through the requests they send and the rows they leave. Each test
 * opens the controller, changes the kind, the month or the days, and compares the latest request
 * or the number of requests so far. Some hold back or refuse the answer to see that old figures do
 * not stay.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { answer, asked, askedAll, opened, openScreen, settled, signIn, silence } from '../../../../test/client'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { resumes } from '@/core/screens'
import { tongdaoAnaylzeCtrl } from './tongdaoAnaylze'

// The month strip starts from this month, so the first request carries `2019-3`.
beforeEach(() => {
  signIn()
  Object.assign(context, { time_year: 2019, time_month: 3 })
})
const last = () => asked('GET /xunshi/tongdaoAnaylzeData')

// The line name is already entered before the first load, yet is sent only once the statistics are
// by line.
test('each kind of patrol and of statistics asks for what is its own, and is there again next time', async () => {
  const ctrl = await opened(tongdaoAnaylzeCtrl)
  ctrl.lineName.value = '泉东'
  await ctrl.loadData()
  expect(last()).toEqual({ xunshiType: '1', tongjiType: '1', monthStr: '2019-3' })
  expect(ctrl.datas.rows.map(row => row.name)).toEqual(['输电运维一班', '输电运维二班'])
  // One turn goes back half a year, from 2019-3 to 2018-9.
  await ctrl.strip.TurnRight()
  await ctrl.changeTongjiType(2)
  expect(last()).toEqual({ xunshiType: '1', tongjiType: '2', monthStr: '2018-9', lineName: '泉东' })
  expect(ctrl.datas.rows.map(row => row.name)).toEqual(['220kV泉东线'])
  // A name of blanks counts as none and is left out of the request.
  ctrl.lineName.value = ' '
  await ctrl.changXunshiType(2)
  const { from: startDateStr, to: endDateStr } = ctrl.range
  expect(last()).toEqual({ xunshiType: '2', tongjiType: '2', startDateStr, endDateStr })
  // A new controller takes both kinds from the saved setting.
  await opened(tongdaoAnaylzeCtrl)
  expect(last()).toMatchObject({ xunshiType: '2', tongjiType: '2' })
})

test('a chosen day counts from the next load on', async () => {
  const { ctrl } = openScreen(tongdaoAnaylzeCtrl)
  await ctrl.changXunshiType(2)
  const before = askedAll('GET /xunshi/tongdaoAnaylzeData').length
  expect(ctrl.datas.rows).not.toEqual([])
  const chosen = ctrl.range.pick('from')
  feedback.popups[0].done('2026-01-05')
  await chosen
  expect(askedAll('GET /xunshi/tongdaoAnaylzeData')).toHaveLength(before)
  expect(ctrl.datas).toMatchObject({ rows: [], loaded: false })
  await ctrl.loadData()
  expect(last()).toMatchObject({ startDateStr: '2026-01-05' })
})

// Kind 1 is renewed because the figures are outdated, kind 2 through the new day of the range;
// either way just one request may go out.
test.each([
  [1, 'the month'],
  [2, 'the days until today'],
])('figures left open overnight are renewed in the morning (kind %i, of %s)', async kind => {
  // Only `Date` is faked, so real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 10, 17) })
  const { ctrl } = openScreen(tongdaoAnaylzeCtrl)
  await ctrl.changXunshiType(kind)
  const before = askedAll('GET /xunshi/tongdaoAnaylzeData').length
  vi.setSystemTime(new Date(2026, 2, 11, 8))
  await settled(resumes.tell())
  expect(ctrl.range.to).toBe('2026-03-11')
  expect(ctrl.datas.rows).not.toEqual([])
  expect(askedAll('GET /xunshi/tongdaoAnaylzeData')).toHaveLength(before + 1)
})

test('figures that were asked for before another day was chosen do not stand under it', async () => {
  const { ctrl } = openScreen(tongdaoAnaylzeCtrl)
  await ctrl.changXunshiType(2)
  let arrive = () => {}
  answer(
    'GET /xunshi/tongdaoAnaylzeData',
    () => new Promise(resolve => (arrive = () => resolve({ t: [{ name: '一班' }] }))),
  )
  const loading = ctrl.loadData()
  // The request must be under way before the day changes, or it would already carry the new day
  // and `arrive` would still do nothing.
  await settled()
  const chosen = ctrl.range.pick('from')
  feedback.popups.at(-1)!.done('2026-01-05')
  await chosen
  arrive()
  await loading
  expect(ctrl.datas).toMatchObject({ rows: [], loaded: false })
})

// The rows are emptied before the request, so a failure leaves none behind.
test('without an answer the figures of another month do not stay', async () => {
  const ctrl = await opened(tongdaoAnaylzeCtrl)
  answer('GET /xunshi/tongdaoAnaylzeData', silence)
  await expect(ctrl.strip.choose(5)).rejects.toThrow()
  expect(ctrl.datas).toMatchObject({ rows: [], failed: true })
})

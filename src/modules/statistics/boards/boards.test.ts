/*
 * Runs the controllers of the boards without a page: each test opens one, picks days, units,
 * grades or kinds, and compares the requests, captions and chart series that follow. The clock
 * stands on 17 May 2026, which makes the month so far 2026-05-01 to 2026-05-17, the days most
 * expectations build on. Where only later requests matter, `client.requests` is emptied first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { resumes } from '@/core/screens'
import type { DayRange } from '@/kit/dates/dayRange'
import type { LatestFigures } from '@/kit/report/figures'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  openScreen,
  settled,
  signIn,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { dangerStatisticalCtrl } from './dangerStatistical'
import { inspectionStatisticsCtrl } from './inspectionStatistics'
import { onLineRateStatisticsCtrl } from './onLineRateStatistics'
import { periodicInspectionStatisticsCtrl } from './periodicInspectionStatistics'
import { screens } from '../screens'
import { tourStatCtrl } from './tourStat'

// Only `Date` is faked. Real timers keep running, which `vi.waitFor` needs for its retries. Months
// count from 0, so 4 is May.
beforeEach(() => {
  // a Sunday
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 17, 10) })
  signIn('liuyang')
})
/**
 * Returns once no overlay is left, which is how the tests know that the first load is over.
 */
async function open<T>(controller: () => T) {
  const { ctrl } = openScreen(controller)
  await vi.waitFor(() => expect(feedback.overlays).toEqual([]))
  return ctrl
}
/**
 * The promise of `pick` is awaited only after the popup was answered; awaited at once, it would
 * wait for a day that nobody gives.
 */
async function pickDay(range: DayRange, end: 'from' | 'to', day: string) {
  const picking = range.pick(end)
  feedback.popups[0].done(day)
  await picking
}
const series = ({ figures }: LatestFigures) => figures!.charts![0].option.series as { name: string; data: unknown[] }[]
const range = { firstDateStr: '2026-05-01', endDateStr: '2026-05-17' }

// The expected requests differ in the grade: today's figures carry it only on the board with
// `gradedToday`. `o-2` is the second department, the one at place 1.
test.each([
  ['defectStatisticalDS', { dangerRecordType: '1', deptId: 'o-2' }],
  ['troubleStatisticalDS', { dangerRecordType: '2', deptId: 'o-2', voltageGrade: '110' }],
] as const)('%s: a tap on a unit narrows the panels alone, with what is chosen then', async (state, today) => {
  const board = await open(() => dangerStatisticalCtrl(screens[state].params))
  await settled(board.choose(board.table.choosers![0]))
  await tapSheet('110kV')
  await pickDay(board.table.period, 'from', '2026-03-01')
  client.requests = []
  await board.narrowTo(1)
  // Exactly two requests, one for each panel: the units at the top are not asked for again.
  // Today's request has no days, while the monthly one starts on the picked 2026-03-01.
  expect(client.requests.map(seen => seen.params)).toEqual([
    today,
    { ...today, ...range, firstDateStr: '2026-03-01', voltageGrade: '110' },
  ])
  // The top was not loaded again, so its caption keeps the day its figures begin with, although
  // the period now starts in March.
  expect(board.top.caption).toContain('2026-05-01')
  expect(board.panels[1].caption).toContain('输电运维二班')
})

test('a change of kind loads all for the whole province again, and turns to today', async () => {
  const board = await open(() => dangerStatisticalCtrl(screens.dangerStatistical.params))
  await board.narrowTo(0)
  expect(asked('GET /tongji/todayDangerData')).toEqual({ dangerRecordType: '1', companyId: 'c-jn' })
  // The second tab is opened first, so that the turn back to place 0 can be seen.
  board.state.tab = 1
  await board.showKind(1)
  // Kind 1 is the second of `counts`, the hazards, which are sent as "2". No `companyId` is left,
  // though a company was chosen before.
  expect(asked('GET /tongji/monthDangerData')).toEqual({ dangerRecordType: '2', ...range })
  expect(board.state.tab).toBe(0)
  expect(board.panels[0].caption).toBe('今日 · 全省 · 隐患')
})

test('a board that was left open overnight shows the figures of the new day, of the same unit', async () => {
  const board = await open(() => dangerStatisticalCtrl(screens.defectStatisticalDS.params))
  await board.narrowTo(1)
  answer('GET /dishi/todayDangerDataDS', () => ({ list: [1, 0, 0], list1: [0, 2, 0] }))
  // The date moves from the 17th to the 18th before the screen is told of its return, so the end
  // of the period has to move too.
  vi.setSystemTime(new Date(2026, 4, 18, 8))
  await settled(resumes.tell())
  expect(series(board.panels[0]).map(({ data }) => data.map(Number))).toEqual([
    [1, 0, 0],
    [0, 2, 0],
  ])
  expect(asked('GET /dishi/todayDangerDataDS')).toMatchObject({ deptId: 'o-2' })
  expect(asked('GET /dishi/dangerRangeDataDS')).toMatchObject({ endDateStr: '2026-05-18' })
})

test('on a return each panel asks for its own days again, not for those that were only picked, and covers nothing', async () => {
  const board = await open(() => dangerStatisticalCtrl(screens.defectStatisticalDS.params))
  await pickDay(board.table.period, 'from', '2026-03-01')
  await board.narrowTo(1)
  await pickDay(board.table.period, 'from', '2026-02-01')
  client.requests = []
  // Not awaited, so that the next line looks for overlays while the requests are still under way.
  resumes.tell(20 * 60_000)
  expect(feedback.overlays).toEqual([])
  await settled()
  // In order: the top with the days of its first load, today's panel without days, and the monthly
  // panel with the days that held when the unit was tapped. The later pick of 2026-02-01 was never
  // loaded and stays in the period alone.
  expect(client.requests.map(({ params }) => params.firstDateStr)).toEqual(['2026-05-01', undefined, '2026-03-01'])
  expect(board.table.period.from).toBe('2026-02-01')
})

test('a renewal that the server refuses is named in each panel, over its old figures, and by no toast', async () => {
  const board = await open(() => dangerStatisticalCtrl(screens.defectStatisticalDS.params))
  // Every path asked while opening now answers with a refusal, so the renewal fails for the top
  // and both panels.
  for (const { key } of client.requests) answer(key, () => ({ status: '9', flag: '系统繁忙' }))
  await settled(resumes.tell(20 * 60_000))
  expect([board.top, ...board.panels].map(({ failed, figures }) => failed && !!figures)).toEqual([true, true, true])
  expect(toasts()).toEqual([])
})

test('a panel that fails shows no figures of another unit, and the others go on', async () => {
  const board = await open(inspectionStatisticsCtrl)
  board.state.tab = 2
  answer('GET /province/getTourVoltageStatistics', failure)
  await expect(board.narrowTo(1)).rejects.toThrow()
  // A caption reads like "今日 · 全省 · 隐患", so its second part is the unit. The failed panel has no
  // such part, and `toEqual` treats the undefined `unit` as absent.
  expect(board.panels.map(({ failed, caption }) => ({ failed, unit: caption.split(' · ')[1] }))).toEqual([
    { failed: true },
    { failed: false, unit: '海滨供电公司' },
    { failed: false, unit: '海滨供电公司' },
  ])
  expect(board.state.tab).toBe(0)
  expect(feedback.overlays).toEqual([])
})

test('the online rate of the units is that of the first day; a unit without an id is not taken for the whole', async () => {
  // One name and no `idList`, so the only unit of this board has no id.
  answer('GET /dishi/personStatisticsByCompany', () => ({ nameList: ['一班'], countList: ['7'] }))
  const board = await open(() => onLineRateStatisticsCtrl({ level: 'city' }))
  // Picking the start sets both ends here, so the end has to be picked after it to get a longer
  // range.
  await pickDay(board.table.period, 'from', '2026-05-03')
  expect(board.table.period.to).toBe('2026-05-03')
  await pickDay(board.table.period, 'to', '2026-05-20')
  await board.search()
  expect(asked('GET /dishi/personStatisticsByCompany')).toEqual({ startDate: '2026-05-03', endDate: '2026-05-03' })
  expect(asked('GET /province/personStatisticsByMonth')).toEqual({ startDate: '2026-05-03', endDate: '2026-05-20' })
  client.requests = []
  await board.narrowTo(0)
  // Without an id a request would ask for the whole, and its figures would pass for those of the
  // unit. Nothing is sent and a toast says why.
  expect(client.requests).toEqual([])
  expect(toasts()).toEqual(['该单位没有可查看的明细'])
})

test.each([
  ['jianceTourStat', '/province/statisticsCompanyKpi', '2026-01-01', '检测数'],
  ['jianceTourStatDS', '/dishi/statisticsDeptKpi', '2026-05-01', '总检测数'],
  ['lineTourStatDS', '/dishi/getDeptLineTourData', '2026-05-01', '总线路数'],
  ['towerTourStat', '/province/getCompanyTowerTourData', '2026-05-01', '总杆塔数'],
] as const)('%s asks %s from %s, and not again for a picked day', async (state, path, startDateStr, total) => {
  const report = await open(() => tourStatCtrl(screens[state].params))
  await pickDay(report.table.period as DayRange, 'to', '2026-05-10')
  // The single request still ends on the 17th: the picked 10th waits for a search. Only the
  // province's detections start with the year.
  expect(askedAll(`GET ${path}`).map(seen => seen.params)).toEqual([{ startDateStr, endDateStr: '2026-05-17' }])
  const [all] = series(report.latest)
  expect(all.name).toEqual(total)
  expect(all.data[0]).toEqual(expect.any(Number))
})

test('the periodic statistics open on the coming week on a Sunday, and say so; they load with each pick', async () => {
  const report = await open(periodicInspectionStatisticsCtrl)
  // The period opens on Monday the 18th to Friday the 22nd, and the 18th is later than today, the
  // 17th.
  expect(report.latest.caption).toContain('所选日期尚未到来')
  await pickDay(report.table.period as DayRange, 'from', '2026-05-04')
  expect(askedAll('GET /tongji/inspAnsUnitZYDXZListProvince').map(seen => seen.params)).toEqual([
    { startDateStr: '2026-05-18', endDateStr: '2026-05-22' },
    { startDateStr: '2026-05-04', endDateStr: '2026-05-22' },
  ])
  expect(report.latest.caption).not.toContain('所选日期尚未到来')
})

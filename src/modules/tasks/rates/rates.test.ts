/*
 * Runs the rate and statistics screens against a demo server and checks their figures, their
 * requests and what remains on screen after a failure. `answer` replaces a reply, `opened` makes a
 * controller and waits for it, and `asked` or `askedAll` give the parameters sent, with numbers as
 * strings. A reply meant for the first load has to be set before the controller is opened, as it
 * loads at once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { resumes } from '@/core/screens'
import {
  answer,
  asked,
  askedAll,
  failure,
  opened,
  openScreen,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { cameraListCtrl } from './cameraLists'
import { deptTJMoreCtrl } from './deptTJMore'
import { deptUserTJMoreCtrl, type MyTower } from './deptUserTJMore'
import { lineRatesCtrl } from './lineRates'
import { periodText } from './panels'
import { xsStatisticsCtrl } from './xsStatistics'
import { xsTowerDetailCtrl } from './xsTowerDetail'

// Controllers read `context.user` as they are made, so the sign-in comes first. `void` keeps its
// result from Vitest, which would run a returned function as clean-up.
beforeEach(() => void signIn('wangfang'))
const summary = 'GET /trans/getXsSumTj'

test('the overview derives its figures from whole counts, and a part that fails leaves the others', async () => {
  // Code 1 gets the total: 30 of 30 + 10 gives 75.00%. Other codes fail, which the stations' part
  // reports.
  answer(summary, ({ tjtype }) =>
    tjtype === '1' ? { list: [{ yxsgts: 30, wxs: '10' }, { gtddl: '85.50%' }] } : failure(),
  )
  // Two rounds of 10 cameras make 20 due. 6.7 + 5, with null as nothing, counts as 11 because
  // fractions are cut off, which leaves 9.
  const row = { xunShiSum: '10', firstXunshi: 6.7, secondXunshi: '5', threeXunshi: null, xunshiRate: '55.00' }
  answer('GET /trans/getXsStatistics', () => ({ xunshiTimes: 2, list: [row] }))
  const { view, cameras, stations } = await opened(() => xsStatisticsCtrl({}))
  expect(view.arrival!.middle).toBe('75.00%')
  expect(stations!.failed).toBe(true)
  expect(cameras.value).toMatchObject({ yxzl: 20, yxsl: 11, wxsl: 9, ring: { middle: '55%' } })
})

// 10 + 4 = 14 patrols exceed the 10 due, and the rest stops at 0 instead of -4. Without
// `xunshiTimes` what is due is unknown, and so is the rest.
test.each([
  [1, { yxzl: 10, yxsl: 14, wxsl: 0 }],
  [undefined, { yxzl: undefined, yxsl: 14, wxsl: undefined }],
])('of 10 cameras that are due %s times each, 14 patrols are %j', async (xunshiTimes, figures) => {
  answer('GET /trans/getXsStatistics', () => ({
    xunshiTimes,
    list: [{ xunShiSum: 10, firstXunshi: 10, secondXunshi: 4 }],
  }))
  const { cameras } = await opened(() => xsStatisticsCtrl({}))
  expect(cameras.value).toMatchObject(figures)
})

test.each([
  ['byMeans', '3', '机巡巡视率', 'xsTowerDetail', { machineFlag: '1', major: '' }],
  ['byMeans', '4', '人巡巡视率', 'xsTowerDetail', { machineFlag: '0', major: '' }],
  ['byMajor', '5', '专业巡视率', 'xsMajorTowerDetail', { machineFlag: '', major: '1' }],
  ['byMajor', '6', '专项巡视率', 'xsMajorTowerDetail', { machineFlag: '', major: '2' }],
] as const)('the rates %s of code %s are %s, and lead to %s', async (list, jrTjtype, title, name, params) => {
  const { screen } = await opened(() => lineRatesCtrl({ list, jrTjtype }))
  await settled(screen.open(screen.rows[1]))
  await tapSheet('未巡视杆塔')
  expect({ title: screen.title, line: screen.rows[1].lineName }).toEqual({ title, line: '220kV泉东线' })
  expect(shownScreen()).toMatchObject({ name, params: { ...params, type: '2', lineId: 'l-qd' } })
})

test("the rates open on the ledger's line, keep it through a search, and drop it with a reset", async () => {
  // Set before the controller is made, because the list reads the line just once, at that time.
  context.xsTjLineId = 'l-qd'
  const { filter } = (await opened(() => lineRatesCtrl({ list: 'byMeans', jrTjtype: '3' }))).screen
  filter!.form.voltageGrade = '220'
  await filter!.search()
  await settled(filter!.reset())
  // The first request takes the line from the context, the second from the filter that started
  // with it. The reset searches at once, with empty strings in place of both conditions.
  expect(askedAll(summary).map(seen => seen.params)).toEqual([
    { tjtype: '3', lineIds: 'l-qd' },
    { tjtype: '3', lineIds: 'l-qd', voltageGrade: '220' },
    { tjtype: '3', lineIds: '', voltageGrade: '' },
  ])
})

test('a page of towers that failed is asked for again, not skipped', async () => {
  const key = 'GET /trans/xstowerRecordList'
  // `undefined` stands for the normal reply: page 1 succeeds, page 2 fails, and once the array is
  // used up replies succeed again.
  const replies = [undefined, failure()]
  answer(key, () => replies.shift() ?? { status: '1', t: { list: [{}], count: 25 } })
  const { list } = await opened(() => xsTowerDetailCtrl({ type: 2, deptId: 'o-1', paged: true }))
  await list.loadMore().catch(() => {})
  await list.loadMore()
  // Both parameters are strings and are joined, not added: "22" is page 2 of type 2.
  expect(askedAll(key).map(({ params }) => params.pageNo + params.pageType)).toEqual(['12', '22', '22'])
})

test('the camera lists are narrowed by what opened them; a search without a tower sends it empty', async () => {
  await opened(() => cameraListCtrl({ list: 'unpatrolled', item: { lineId: 'l-qd' } }))
  expect(asked('GET /trans/getWeiPaiWeiXunDetail')).toEqual({ lineId: 'l-qd', pageNo: '1', pageSize: '10' })
  const { screen, times } = await opened(() => cameraListCtrl({ list: 'devices', item: { officeId: 'o-2' } }))
  screen.filter!.form.inputSearch = '021'
  await screen.filter!.search()
  expect(asked('GET /trans/getWeiPaiDeviceDetail')).toMatchObject({
    officeId: 'o-2',
    inputSearch: '021',
    towerId: '',
    towerNo: '',
  })
  expect({ rows: screen.rows.length, times: times.value }).toEqual({ rows: 1, times: 2 })
})

test('the cameras are searched by any line and its towers; a reset shows all again', async () => {
  const { screen } = await opened(() => cameraListCtrl({ list: 'devices' }))
  const { conditions, form, summary, search, reset } = screen.filter!
  // `at` is a position in the conditions of the devices list: 2 is the line, 3 the tower, which
  // needs `lineId` in the form first.
  const offered = async (at: number) => (await conditions[at].offers!(form))!.map(one => one.label)
  expect(await offered(2)).toContain('220kV泉东线')
  Object.assign(form, { voltageGrade: '220', voltageGradeLabel: '220kV', lineId: 'l-qd', lineIdLabel: '泉东线' })
  expect(await offered(3)).toContain('021')
  await search()
  expect({ summary: summary(), line: screen.rows[0].lineName }).toEqual({ summary: '泉东线', line: '220kV泉东线' })
  reset()
  await settled()
  expect(screen.rows[0].lineName).toMatch(/^500kV/)
})

// One row outweighs status "0". With no rows, "0" is a refusal whose flag is shown, and "1" an
// empty list. The number of times is taken in all three cases.
test.each([
  [{ status: '0', t: { list: [{}], count: 1 } }, 1, ''],
  [{ status: '0', flag: '本周期尚未开始', t: { list: [] } }, 0, '本周期尚未开始'],
  [{ status: '1', flag: '查询成功', t: { list: [] } }, 0, ''],
])("the cameras' lines go by their rows: %j", async (reply, rows, refusal) => {
  answer('GET /trans/getWeiPaiXunshiStatisticsByLine', () => ({ ...reply, params: '3' }))
  const { screen, times } = await opened(() => cameraListCtrl({ list: 'lines' }))
  expect(screen.rows).toHaveLength(rows)
  expect(screen.list.refusal).toEqual(refusal)
  expect(times.value).toBe(3)
})

test("a station's page shows its row of now when the user comes back to it", async () => {
  const item = { officeId: 'o-1', gtddl: '50%', yxsgts: 1, zgts: 1 }
  const { ctrl, show } = openScreen(() => xsStatisticsCtrl({ item }))
  await settled()
  // The station's own row comes second, so taking the first one would fail here.
  answer(summary, () => ({ list: [{ officeId: 'o-2' }, { ...item, gtddl: '100%', zgts: 0 }] }))
  await settled(show())
  expect(ctrl.view.arrival!.middle).toBe('100%')
  // With both requests unanswered the last figures stay, under a single toast.
  answer(summary, silence)
  answer('GET /trans/getWeiPaiXunshiStatisticsByOffice', silence)
  await settled(show())
  expect([ctrl.view.arrival!.middle, toasts()]).toEqual(['100%', ['未能更新，显示的可能不是最新内容']])
})

test('over the turn of the year the plans are those of the new one', async () => {
  vi.setSystemTime(new Date(2026, 11, 31, 17))
  const { topPeriod, choosePeriod, top } = await opened(deptTJMoreCtrl)
  await top.choose(3)
  expect(topPeriod()).toBe('2026-12')
  vi.setSystemTime(new Date(2027, 0, 1, 8))
  // Stands for the user's return to the app, which makes the new day known and loads the panel
  // again.
  await settled(resumes.tell())
  expect(topPeriod()).toBe('2027-01')
  expect(asked('POST /deptPatrolTJ/deptQXYHTowers')).toMatchObject({ year: '2027', month: '1' })
  // Not awaited: it waits for a choice from the sheet, which this test never makes.
  void choosePeriod()
  expect(sheet()![0]).toBe('2027-01√')
})

// `getDay()` gives 0 for a Sunday, which is taken as 7: Monday is then 2 + 1 - 7 = -4 June, that
// is 27 May.
test('a Sunday ends its week', () => {
  expect([1, 2, 3].map(code => periodText(code, new Date(2024, 5, 2)))).toEqual([
    '2024-05-27~2024-06-02',
    '2024-06',
    '2024-04~2024-06',
  ])
})

test("the department's problems are asked for by month, its plan by quarter", async () => {
  vi.setSystemTime(new Date(2024, 4, 9))
  const { top, choosePeriod } = await opened(deptTJMoreCtrl)
  expect(asked('POST /deptPatrolTJ/deptTypeTowers')).toEqual({ year: '2024', type: '1', nowJiDu: '2', deptId: 'o-1' })
  await top.choose(3)
  void choosePeriod()
  expect(sheet()).toContain('2024-05√')
  await tapSheet('2024-03')
  expect(asked('POST /deptPatrolTJ/deptQXYHTowers')).toEqual({ year: '2024', month: '3', deptId: 'o-1' })
})

test('a number that the server refuses to say is not called 0', async () => {
  answer('POST /deptPatrolTJ/deptPatrolTowers', () => ({ status: '-1', flag: '系统繁忙' }))
  const { panels } = await opened(() => deptTJMoreCtrl())
  expect(panels[0].latest).toMatchObject({ figures: undefined, failed: true })
  expect(toasts()).toContain('系统繁忙')
})

test("the user's towers are filtered on the phone", async () => {
  const key = 'POST /deptPatrolTJ/deptUserMyTowers'
  // Missing flags count as due and faulty, since just "0" excludes a tower: tower 7 passes both
  // filters.
  answer(key, () => ({
    t: [{ towerNo: '5', isDxs: '0', isQuexian: '1' }, { towerNo: '7' }, { towerNo: '6A', isQuexian: '0' }],
  }))
  const { towers, section, selectBySection } = await opened(deptUserTJMoreCtrl)
  const shown = async (after: Promise<unknown>) => (
    await after,
    towers.latest.figures!.table!.rows.map(row => (row as MyTower).towerNo).join()
  )
  const search = (start: string, end: string) => (Object.assign(section, { start, end }), shown(selectBySection()))
  expect(await shown(towers.choose(2))).toBe('7,6A')
  expect(await shown(towers.choose(3))).toBe('5,7')
  expect(await shown(towers.choose(4))).toBe('5,7,6A')
  // `Number('6A')` is NaN, which fails the comparison, so 6A falls outside 5 to 6.
  expect(await search('5', '6')).toBe('5')
  // An empty field stops the search before it loads, so the former result stays.
  expect(await search('', '6')).toBe('5')
  expect(await search('10', '5')).toBe('')
  expect(toasts()).toEqual(['请输入杆塔号', '起始杆塔号小于结束杆塔号'])
  // Six filterings, one request: `listOf` keeps the rows.
  expect(askedAll(key)).toHaveLength(1)
})

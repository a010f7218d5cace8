/*
 * Plays a user's steps on the report controllers and checks what they ask for and show. A test
 * opens a controller with the helpers of test/client, goes through tabs, strips, sheets and rows,
 * then compares the latest request with `last` and the figures with `cells`, `chart` and `popup`.
 * `answer` sets the reply of one route, so it has to be called before the step that sends the
 * request. The clock and the signed-in user are set before each test, and expected periods and
 * offices follow from them.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { context, forgetUser } from '@/core/context'
import { feedback } from '@/core/feedback'
import { setInstallation } from '@/core/installation'
import { locals, saveSetting } from '@/core/locals'
import { goto, resumes, stack } from '@/core/screens'
import type { DayRange } from '@/kit/dates/dayRange'
import type { MonthStrip } from '@/kit/dates/monthStrip'
import type { WeekStrip } from '@/kit/dates/weekStrip'
import type { LatestFigures } from '@/kit/report/figures'
import type { ReportScreen } from '@/kit/report/reportScreen'
import {
  answer,
  client,
  failure,
  opened,
  openScreen,
  settled,
  sheet,
  shownScreen,
  signIn,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { areaAnaylzeCtrl } from './areaAnaylze'
import { attendanceRateCtrl } from './attendanceRate'
import { dailyAnaylzeCtrl } from './dailyAnaylze'
import { diShiRYTongjiCtr, diShiXSTongjiCtr } from './diShiTongji'
import { inspectionArrivalAnalysisCtrl } from './inspectionArrivalAnalysis'
import { menuOfBottom_tjCtrl } from './menuOfBottom_tj'
import { monthReportCtrl, type MonthReportParams } from './monthReport'
import { dayOpenRateCtrl, monthOpenRateCtrl } from './openRate'
import { towerAnaylzeCtrl, towerDetailCtrl } from './towerAnaylze'

beforeEach(() => {
  // Date counts months from 0, so this is 15 May 2024, 14:03:09. Expected values such as
  // '2024-05', the range 2024-05-01 to 2024-05-15 and the cities' time to the second derive from
  // it.
  vi.useFakeTimers({ now: new Date(2024, 4, 15, 14, 3, 9) })
  signIn('wangfang')
})

/** The latest request: the end of its path, and its parameters. */
function last() {
  // The path loses its method and prefix: 'GET /bas/getTowerOpDetail' becomes 'getTowerOpDetail'.
  // Routes that differ only before the last slash therefore look the same here.
  const { key, params } = client.requests.at(-1)!
  return { path: key.split('/').at(-1), params }
}
/**
 * What a report screen and the props of a popup have in common, so that the helpers below read
 * both.
 */
type Shown = { latest: LatestFigures }
/**
 * Reads the table through the `text` of its own columns, so formatting and computed values are
 * checked along with the rows. It throws when the latest load left no figures.
 */
const cells = ({ latest }: Shown) => {
  const { rows, columns } = latest.figures!.table!
  return rows.map((row, at) => columns.map(column => column.text(row, at)))
}
/**
 * A table's `tap` gives a function for a row that leads somewhere. Any falsy result becomes
 * undefined, and the function is handed back without being run, hence the second pair of brackets
 * at the callers.
 */
const tapOf = ({ latest }: Shown, row: number) =>
  latest.figures!.table!.tap!(latest.figures!.table!.rows[row]) || undefined
const chart = ({ latest }: Shown, at = 0) => latest.figures!.charts![at].option as any
/**
 * The topmost popup. With visits opened over a list of towers it is the visits, and once those are
 * popped it is the list again.
 */
const popup = () => feedback.popups.at(-1)!.props as Shown & { title: string }
const months = (screen: ReportScreen) => screen.table.period as MonthStrip
/**
 * The pick is not awaited, because it gets its day from the `done` of its popup, which is called
 * on the line after it.
 */
async function pickDay(screen: ReportScreen, end: 'from' | 'to', day: string) {
  void (screen.table.period as DayRange).pick(end)
  await settled(feedback.popups.at(-1)!.done(day))
}
/**
 * Uses the first chooser of the tab that is shown, so the tab has to be opened beforehand and must
 * have choosers.
 */
async function chooseIn(screen: ReportScreen, text: string) {
  await settled(screen.choose(screen.table.views[screen.tab].choosers![0]))
  await tapSheet(text)
}

// Columns: the stored model, the tab tapped, the screen, its `item`, and the `param` that is
// remembered. Tab jiancha leads to one screen under models 2 and 3, and only the item differs:
// task or notask.
test.each([
  ['1', 'zhouqi', 'dailyAnaylze', 'zhouqi', 'zhouqi'],
  ['3', 'zhouqi', 'monthReport', 'zhouqi', 'zhouqi'],
  ['2', 'jiancha', 'monthReport_jiancha', 'task', 'task'],
  ['3', 'jiancha', 'monthReport_jiancha', 'notask', 'notask'],
  ['', 'teshu', 'monthReport_teshu', undefined, 'teshu'],
])('in patrol model "%s" the tab %s opens %s', async (model, type, url, item, param) => {
  saveSetting('XUNSHI_MODEL_ALL', model)
  await openScreen(menuOfBottom_tjCtrl).ctrl.tap(type)
  expect(shownScreen()!.name).toEqual(url)
  expect(shownScreen()!.params.item).toEqual(item)
  // The remembered `param` is the item, or the type of the tab where there is no item, as with
  // teshu.
  expect(locals.getObject('tiaozhanPage_tj')).toEqual({ type, url, param })
})

// The screen starts without an item here, so the first tap on its own tab has something to change:
// it brings `notask`. The second tap finds that item in place and must do nothing.
test('opened from the menu, the supervision patrols get their figures by a tap on their own tab', async () => {
  goto('monthReport_jiancha', {})
  const here = stack.at(-1)!
  const { ctrl } = openScreen(menuOfBottom_tjCtrl, here.life)
  await ctrl.tap('jiancha')
  expect(shownScreen()!.params.item).toBe('notask')
  // A new menu is tied to the entry now on top of the stack, so that the second tap comes from the
  // screen to which the first one led.
  const again = openScreen(menuOfBottom_tjCtrl, stack.at(-1)!.life).ctrl
  const { length } = client.requests
  const shown = stack.at(-1)
  await again.tap('jiancha')
  expect(stack.at(-1)).toEqual(shown)
  expect(client.requests).toHaveLength(length)
})

describe('the plan reports', () => {
  const report = (params: MonthReportParams) => opened(() => monthReportCtrl(params))

  // The period goes out as `monthStr` for zhouqi and as `endDateStr` for the other kinds. The item
  // reaches `taskflag` for jiancha alone: teshu sends 'task' on its line tab although the test
  // passes 'notask'.
  test.each([
    ['zhouqi', 0, 'whTaskMonthOfficeCompleteList', { monthStr: '2024-05' }],
    ['zhouqi', 1, 'whTaskMonthLineCompleteList', { monthStr: '2024-05' }],
    ['teshu', 0, 'whTaskVisitaOfficeCompleteList', { endDateStr: '2024-05', xunshiDalei: '2' }],
    ['teshu', 1, 'whTaskVisitaLineCompleteList', { endDateStr: '2024-05', xunshiDalei: '2', taskflag: 'task' }],
    ['jiancha', 0, 'whTaskVisitaLineCompleteList', { endDateStr: '2024-05', workContent: '2', taskflag: 'notask' }],
  ] as const)('%s, tab %i', async (kind, tab, path, params) => {
    // For zhouqi another company is set, so `usualLevel` gives undefined and no level is sent. The
    // other kinds run with the user's own company and still expect no level, which shows that the
    // usual level does not apply to them.
    setInstallation({ companyOf220kV: kind === 'zhouqi' ? 'another' : 'c-jn' })
    const screen = await report({ kind, item: 'notask' })
    await screen.show(tab)
    expect(last()).toEqual({ path, params })
    expect(cells(screen).length).toBeGreaterThan(1)
  })

  // Three loads are compared: the opening one with the usual 220kV, one with the chosen 110kV, and
  // one after a month is chosen, which is back at 220kV.
  test('a level holds for one answer, and wins over the 220kV of its company', async () => {
    setInstallation({ companyOf220kV: 'c-jn' })
    const screen = await report({ kind: 'zhouqi' })
    await chooseIn(screen, '110kV')
    expect(screen.latest.caption).toBe('2024年5月 · 按班组 · 110kV · 到达率按当月计划计算')
    // `choose` counts months from 1, unlike Date. May is already shown, yet choosing it loads
    // again.
    await months(screen).choose(5)
    expect(screen.latest.caption).toBe('2024年5月 · 按班组 · 220kV · 到达率按当月计划计算')
    // Keeps the requests for the completion lists. Others, such as one for the levels to choose
    // from, would put undefined among the levels.
    const levels = client.requests
      .filter(({ key }) => key.includes('Complete'))
      .map(({ params }) => params.voltageLevel)
    expect(levels).toEqual(['220kV', '110kV', '220kV'])
  })

  test('a level stays while the report is left open', async () => {
    const screen = await report({ kind: 'teshu' })
    await chooseIn(screen, '110kV')
    // Tells the screens of a return after 20 minutes, given in milliseconds. The report then loads
    // again by itself with the same level, so 110kV is sent twice: once by the choice and once
    // here.
    await settled(resumes.tell(20 * 60_000))
    expect(client.requests.filter(({ params }) => params.voltageLevel === '110kV')).toHaveLength(2)
    expect(screen.latest.caption).toContain('110kV')
  })

  test('a team without work is not drawn; only an incomplete one leads to its towers and their visits', async () => {
    // Figures come as texts and as numbers, and both have to work: '0' must count as zero. 甲 stays
    // in the table but is left out of the chart, and with 100 percent it has no tap.
    const list = [
      { id: 'a', officeName: '甲', percent: '100', allokcs: '0' },
      { id: 'b', officeName: '乙', percent: 37.5, allokcs: 8 },
    ]
    answer('GET /tongji/whTaskMonthOfficeCompleteList', () => ({ list }))
    const screen = await report({ kind: 'zhouqi' })
    expect(chart(screen).yAxis.data).toEqual(['乙'])
    expect(chart(screen).series[0].data).toEqual([37.5])
    expect(cells(screen)).toHaveLength(2)
    expect(tapOf(screen, 0)).toBeUndefined()

    // A request that fails makes the tap reject. An empty array in `toMatchObject` matches an
    // empty one alone, so this also proves that no popup and no overlay stays behind.
    answer('GET /tongji/getWeixunGantaForMonthTask', failure)
    await expect(tapOf(screen, 1)!()).rejects.toThrow()
    expect(feedback).toMatchObject({ popups: [], overlays: [] })

    // A refusal is an ordinary answer: the tap resolves, and the text in `flag` is shown as a
    // question instead of a popup.
    answer('GET /tongji/getWeixunGantaForMonthTask', () => ({ status: '9', flag: '没有权限' }))
    await tapOf(screen, 1)!()
    expect(feedback).toMatchObject({ popups: [], questions: [{ text: '没有权限' }] })
    // Emptied because the last expectation of this test counts the questions: the old one would
    // make two.
    feedback.questions.length = 0

    // The tower's `id` and `deptId` travel on: they are the `opobjid` and `deptId` of the request
    // for its visits.
    answer('GET /tongji/getWeixunGantaForMonthTask', () => [{ id: 'l-qd-021', deptId: 'o-2' }])
    await tapOf(screen, 1)!()
    expect(last()).toEqual({ path: 'getWeixunGantaForMonthTask', params: { id: 'b' } })
    await tapOf(popup(), 0)!()
    expect(last()).toEqual({ path: 'getTowerOpDetail', params: { opobjid: 'l-qd-021', deptId: 'o-2' } })
    expect(popup().title).toBe('巡视记录')

    // Takes the visits away, so that the list of towers is on top and its row can be tapped again.
    // The refusal that follows must leave this one popup standing, whatever it holds, which is
    // what `[{}]` checks.
    feedback.popups.pop()
    answer('GET /bas/getTowerOpDetail', () => ({ status: '9', flag: '没有权限' }))
    await tapOf(popup(), 0)!()
    expect(feedback).toMatchObject({ popups: [{}], questions: [{ title: '巡视记录', text: '没有权限' }] })
  })

  // The text 'null' counts as no item, just like undefined. The strip of tabs is there only when a
  // real item was passed.
  test.each([
    [undefined, false],
    ['null', false],
    ['zhouqi', true],
  ])('opened with %s, the periodic one has its tabs: %s', async (item, withMenu) => {
    expect(!!(await report({ kind: 'zhouqi', item })).table.strip).toBe(withMenu)
  })
})

describe('the arrival analysis', () => {
  test('slices are read and never run', async () => {
    // Five slices, two of them usable: an object literal that is not JSON, and one in brackets
    // whose value is a text. An assignment, a broken literal and null must drop out without
    // stopping the chart.
    const slices = ["{value:40,name:'甲'}", '({"name":"乙","value":"60"})', 'globalThis.ran = 1', '{name:', null]
    answer('GET /tongji/inspAnsBazhuList', () => ({ mapList: [['甲', '乙'], [], [], ['40.00', '60'], slices] }))
    const screen = await opened(inspectionArrivalAnalysisCtrl)
    expect(chart(screen, 1).series[0].data).toMatchObject([
      { name: '甲', value: 40 },
      { name: '乙', value: 60 },
    ])
    // Had the third slice been evaluated, the global `ran` would exist now.
    expect('ran' in globalThis).toBe(false)
    expect(chart(screen).title.subtext).toBe('2024-5月')
    await months(screen).choose(5)
    expect(chart(screen).title.subtext).toBe('2024-05月')
  })

  test('a row that stayed while it was asked for again asks for its own month and office', async () => {
    const screen = await opened(inspectionArrivalAnalysisCtrl)
    await screen.show(1)
    // The second load fails and the first answer's rows stay. A tap then has to use the month and
    // office for which those rows were loaded, here 2024-05 and o-1, and the office goes on to the
    // popup's own rows.
    answer('GET /tongji/inspAnsLineList', failure)
    await expect(screen.load()).rejects.toThrow()
    await tapOf(screen, 0)!()
    expect(last()).toEqual({
      path: 'getWeixunGantaForZhouqi',
      params: { lineId: 'l-tq', deptId: 'o-1', startDateStr: '2024-05' },
    })
    await tapOf(popup(), 0)!()
    expect(last().params).toMatchObject({ deptId: 'o-1' })
  })

  test('the towers behind a row say whose they are: those behind a section are of its whole line', async () => {
    const screen = await opened(inspectionArrivalAnalysisCtrl)
    // One title for each of the tabs 0, 1 and 2. The row of a section names its line followed by
    // 全线, as `listedOf` does, since the towers behind it are those of the whole line.
    for (const whose of ['输电运维一班', '500kV泰泉I线', '500kV泰泉I线全线']) {
      await tapOf(screen, 0)!()
      expect(popup().title).toBe(`${whose}未巡视杆塔`)
      // Moves on to the next tab for the next round; after tab 2 there is none.
      if (screen.tab < 2) await screen.show(screen.tab + 1)
    }
  })
})

describe('the daily analysis', () => {
  test('each choice asks for its own list; the way back from the days begins anew', async () => {
    const daily = await opened(dailyAnaylzeCtrl)
    const month = (bzType: string) => ({ startDateStr: '2024-05-01', bzType })
    // The steps share one controller, so their order matters: what one chooses, the next ones
    // keep. Type '2' holds from `chooseType` on, through the tab and into the days as `major`. Tab
    // 0 goes with the ZXDXZ lists and major '2', tab 1 with the ZYDXZ lists and major '1'. The
    // last `change` leaves the days and starts again with type '0' and the first of the month.
    const steps: [() => unknown, string, object][] = [
      [daily.lineAnalyze, 'inspAnsZYDXZList', month('0')],
      [() => daily.chooseType('群众'), 'inspAnsZYDXZList', month('2')],
      [() => daily.screen.show(0), 'inspAnsUnitZXDXZList', month('2')],
      [daily.lineAnalyze, 'inspAnsZXDXZList', month('2')],
      [daily.change, 'countOpByDayForBanZu', { major: '2', intimeStr: '2024-05-15', outtimeStr: '2024-05-15' }],
      [
        () => pickDay(daily.screen, 'from', '2024-05-20'),
        'countOpByDayForBanZu',
        { major: '2', intimeStr: '2024-05-20', outtimeStr: '2024-05-15' },
      ],
      [
        () => daily.screen.show(1),
        'countOpByDayForBanZu',
        { major: '1', intimeStr: '2024-05-20', outtimeStr: '2024-05-15' },
      ],
      [daily.change, 'inspAnsUnitZYDXZList', month('0')],
    ]
    for (const [step, path, params] of steps) {
      await step()
      expect(last()).toEqual({ path, params })
    }
  })

  test('a section leads to its towers of the whole month; a failed load leaves nothing', async () => {
    const { screen, lineAnalyze } = await opened(dailyAnaylzeCtrl)
    const basCSection = { basCLine: { lineName: '泉东线' } }
    // In the first row 9 of 10 are reached, both given as texts, so one tower is left to list. The
    // second has 3 of 3 and must not be tappable; it also lacks a section.
    const list = [
      { basCSection, jgid: 'o-1', qdid: 's', yxsgts: '9', zgts: '10' },
      { yxsgts: 3, zgts: 3 },
    ]
    answer('GET /tongji/inspAnsZYDXZList', () => ({ list }))
    // A past month is asked for to its last day, not to today's day number: February 2024 ends on
    // the 29th, which `endDateStr` below has to show.
    await months(screen).choose(2)
    await lineAnalyze()
    expect(tapOf(screen, 1)).toBeUndefined()
    await tapOf(screen, 0)!()
    expect(popup().title).toContain('泉东线')
    expect(last().params).toEqual({
      major: '1',
      deptId: 'o-1',
      qdid: 's',
      shudihuaType: '0',
      startDateStr: '2024-02-01',
      endDateStr: '2024-02-29',
    })
    // When this list fails, the earlier figures are dropped, unlike in the arrival analysis, where
    // the old rows stay after a failed renewal.
    answer('GET /tongji/inspAnsZYDXZList', failure)
    await expect(lineAnalyze()).rejects.toThrow()
    expect(screen.latest).toMatchObject({ figures: undefined, failed: true })
  })
})

describe('the area analysis', () => {
  test('a unit without tasks has no rate and no slice', async () => {
    // 甲 has 3 of 3 + 1 tasks done, which makes 75.00% and a slice of 4. 乙 has 0 + 0, so there is
    // nothing to divide by: its label is the bare name and it gets no slice.
    const units = [
      { name: '甲', complete: '3', uncomplete: '1' },
      { name: '乙', complete: 0, uncomplete: 0 },
    ]
    // The types come as codes that the chart turns into names, while `listMap` brings its names
    // along. Its 已完成 slice is drawn selected.
    const typeMap = [
      { name: 1, value: 2 },
      { name: '', value: '2' },
    ]
    const listMap = [
      { name: '未完成', value: 1 },
      { name: '已完成', value: 3 },
    ]
    answer('GET /tongji/workAreaData', () => ({
      unitname: ['甲', '乙'],
      taskMap3: units,
      taskMap: units,
      typeMap,
      listMap,
    }))
    const screen = await opened(areaAnaylzeCtrl)
    // The formatter finds name and rate by the index, so the text passed to it does not matter.
    expect([0, 1].map(at => chart(screen).yAxis.axisLabel.formatter('', at))).toEqual(['甲\n75.00%', '乙'])
    expect(chart(screen, 1).series[0].data).toMatchObject([{ name: '甲', value: 4 }])
    expect(chart(screen, 2).series).toMatchObject([
      { data: [{ name: '周期' }, { name: '隐患' }] },
      { data: [{ selected: undefined }, { selected: true }] },
    ])
  })

  test('another month keeps the chosen office, the tab goes back to the own, and a refused list opens nothing', async () => {
    const screen = await opened(areaAnaylzeCtrl)
    await screen.show(1)
    await chooseIn(screen, '输电运维二班')
    await months(screen).choose(4)
    expect(last()).toEqual({ path: 'workSectionData', params: { month: '2024-04', officeId: 'o-2' } })
    // Showing the tab that is already open counts as a fresh start: the chosen o-2 gives way to
    // the user's own o-1.
    await screen.show(1)
    expect(last().params).toMatchObject({ officeId: 'o-1' })
    // `teams` accepts status 1 alone, so '0' makes it return undefined, and no sheet is opened.
    answer('GET /tongji/getOfficeList', () => ({ status: '0', t: [] }))
    await screen.choose(screen.table.views[1].choosers![0])
    expect(sheet()).toBeUndefined()
  })
})

describe('the tower analysis', () => {
  const days = { startDateStr: '2024-05-01', endDateStr: '2024-05-15' }
  test('a team leader has no filter, and sends it empty', async () => {
    const screen = await opened(towerAnaylzeCtrl)
    expect(screen.table.filter).toBeUndefined()
    expect(last()).toEqual({
      path: 'basCInspAnsListByOffice',
      params: { ...days, shudihuaType: '', voltageGrade: '', deptId: '' },
    })
  })

  test('each tab sends its own conditions, and a figure leads to as many towers', async () => {
    // This user gets a filter, unlike the team leader of the test above.
    signIn('liuyang')
    const screen = await opened(towerAnaylzeCtrl)
    screen.table.filter!.set({ bzType: '0', voltageGrade: '220', deptId: 'o-1', lineId: 'l-qd' })
    await pickDay(screen, 'from', '2024-05-02')
    // Setting the filter and picking a day send nothing by themselves; the one request is that of
    // the opening. The tabs shown next send the new conditions.
    expect(client.requests).toHaveLength(1)
    // What both tabs send. The section tab adds the type and the office, the line tab the type but
    // no office.
    const sent = { ...days, startDateStr: '2024-05-02', voltageGrade: '220', lineId: 'l-qd' }
    await screen.show(2)
    expect(last()).toEqual({ path: 'basCInspAnsListBySection', params: { ...sent, shudihuaType: '0', deptId: 'o-1' } })
    await screen.show(1)
    expect(last()).toEqual({ path: 'basCInspAnsListByLine', params: { ...sent, shudihuaType: '0' } })

    const { rows, columns } = screen.latest.figures!.table!
    ;(columns[2].tap!(rows[0]) as () => void)()
    // The tap only moves to the detail screen, so its controller is built here from the params
    // that the screen received. Its request names the office o-1 again, which the line tab had
    // left out.
    const detail = await opened(() => towerDetailCtrl(shownScreen()!.params as never))
    expect(last()).toEqual({
      path: 'towerRecordList',
      params: { ...sent, deptId: 'o-1', dragFlag: '1', pageType: '2' },
    })
    expect(detail.table.title).toBe('未巡视杆塔')
    // `toBe` does not convert, so the cell has to be a number and not a text, and the sample
    // answers of both requests have to agree.
    expect(cells(detail).length).toBe(cells(screen)[0][2])

    await screen.show(2)
    const sections = screen.latest.figures!.table!
    ;(sections.columns[2].tap!(sections.rows[0]) as () => void)()
    const ofLine = await opened(() => towerDetailCtrl(shownScreen()!.params as never))
    expect(ofLine.latest.caption).toBe('2024-05-02 至 2024-05-15 · 220kV泉东线全线')
  })
})

test('a number leads to the towers that it counts, and a view says what it leaves out', async () => {
  signIn('liuyang')
  const screen = await opened(towerAnaylzeCtrl)
  // The first tab lists offices and does not send the line. Its caption therefore has to say that
  // the table covers all lines.
  screen.table.filter!.set({ lineId: 'l-qd', lineIdLabel: '220kV泉东线' })
  await screen.search()
  expect(screen.latest.caption).toContain('本表含全部线路')
  // The new day has not been searched for yet, so the rows still belong to 1 to 15 May. A tap has
  // to pass on those days, or the towers would not match the number.
  await pickDay(screen, 'from', '2024-05-10')
  const { rows, columns } = screen.latest.figures!.table!
  ;(columns[1].tap!(rows[0]) as () => void)()
  expect(shownScreen()!.params).toMatchObject({ startDateStr: '2024-05-01', endDateStr: '2024-05-15' })
})

describe('the attendance', () => {
  test('days that nobody has chosen go on: opened in the next month, it is of that month', async () => {
    await opened(attendanceRateCtrl)
    // Month 5 is June. The range was not chosen by the user, so it must be worked out anew and not
    // come back as the May days of the first opening.
    vi.setSystemTime(new Date(2024, 5, 4))
    await opened(attendanceRateCtrl)
    expect(last().params).toMatchObject({ startDateStr: '2024-06-01', endDateStr: '2024-06-04' })
  })

  // Texts are added as numbers, '3' and '4' giving 7 and not '34', and null counts as 0. Without a
  // list the row of sums still appears, with zeros.
  test.each([
    [
      [
        { cqts: '3', xsgts: 1 },
        { cqts: '4', xsgts: null },
      ],
      ['合计', 7, 1],
    ],
    [undefined, ['合计', 0, 0]],
  ])('the sums of %j', async (list, sums) => {
    answer('GET /tongji/dutyReportList', () => ({ list }))
    expect(cells(await opened(attendanceRateCtrl)).at(-1)).toEqual(sums)
  })

  test('a refusal is told, and not summed up to 0', async () => {
    const screen = await opened(attendanceRateCtrl)
    // An answer without a list is taken as empty unless it carries a `flag`, which makes it a
    // refusal.
    answer('GET /tongji/dutyReportList', () => ({ flag: '统计失败' }))
    await expect(screen.load()).rejects.toThrow()
    expect(screen.latest.failed).toBe(true)
    expect(toasts()).toEqual(['统计失败'])
  })

  test('days and office are remembered for one user; a pull drops the name and "all"', async () => {
    const screen = await opened(attendanceRateCtrl)
    // Changes just the given fields of the form and searches, so fields left out keep what was
    // entered before.
    const search = (form: object) => (Object.assign(screen.table.filter!.form, form), screen.table.filter!.search())
    const days = { startDateStr: '2024-05-01', endDateStr: '2024-05-15' }
    // Blanks are cut off a name, and a condition that ends up empty is not sent at all.
    await search({ officeId: 'o-2', name: '  ' })
    expect(last().params).toEqual({ ...days, officeId: 'o-2' })
    await search({ officeId: '', name: ' 李' })
    expect(last().params).toEqual({ ...days, empName: '李' })
    // The pull returns to the office that was remembered. The choice of all offices in the second
    // search was not stored, so this is o-2.
    await screen.pull()
    expect(last().params).toEqual({ ...days, officeId: 'o-2' })
    expect(screen.table.filter!.summary()).toBe('输电运维二班')

    await pickDay(screen, 'to', '2024-05-10')
    // Emptied so that the whole list can be compared: the new screen must send one request, and
    // that one already has the remembered day and office.
    client.requests.length = 0
    await opened(attendanceRateCtrl)
    expect(client.requests.map(({ params }) => params)).toEqual([
      { ...days, endDateStr: '2024-05-10', officeId: 'o-2' },
    ])

    // With the user forgotten, the next one starts from the usual days and his own office.
    forgetUser()
    signIn('liwei')
    await opened(attendanceRateCtrl)
    expect(last().params).toEqual({ ...days, officeId: 'o-1' })
  })
})

describe('the open rates', () => {
  // Names go to the server encoded, whereas the titles show them as they are.
  const [owners, team] = ['设备主人', '输电运维一班'].map(encodeURI)
  const type = { userType: owners, companyId: 'c-jn' }
  // Columns: controller, tab, popup title, path and exact params. The date's form depends on the
  // report and tab: the monthly one sends 2024-05-01 for owners but 2024-05 for a team.
  test.each([
    [dayOpenRateCtrl, 0, '设备主人开机率(08:00)', 'pophuxian', { ...type, batchno: '0', startDateLabel: '2024-05-15' }],
    [
      dayOpenRateCtrl,
      1,
      '输电运维一班(2024-05-15)开机率',
      'popzbfx',
      { unitid: 'o-1', unitname: team, batchdate: '2024-05-15' },
    ],
    [monthOpenRateCtrl, 0, '设备主人开机率(2024-05-01)', 'popmhuxian', { ...type, batchdate: '2024-05-01' }],
    [
      monthOpenRateCtrl,
      1,
      '输电运维一班(2024-05)开机率',
      'popzbM',
      { unitid: 'o-1', unitname: team, batchdate: '2024-05' },
    ],
  ])('the people of a row: %$', async (ctrl, tab, title, path, params) => {
    const screen = await opened(ctrl)
    await screen.show(tab)
    await tapOf(screen, 0)!()
    expect(last()).toEqual({ path, params })
    expect(popup().title).toBe(title)
    expect(cells(popup())[0][0]).toBe('李伟')
  })

  test('where a row stands for a period alone, the user says whose people he wants', async () => {
    // The row has a period but does not say whose people it counts, so a tap has to ask before it
    // can request them.
    answer('GET /tongji/map_huxianyuanMonththTimeList', () => ({ datas: [{ batchno: '2024-05-01' }] }))
    const screen = await opened(monthOpenRateCtrl)
    // The tap goes on only after a choice is made in the sheet, which is the next step.
    await settled(tapOf(screen, 0)!())
    await tapSheet('班组长')
    await settled()
    const asked = { userType: encodeURI('班组长'), companyId: 'c-jn', batchdate: '2024-05-01' }
    expect(last()).toEqual({ path: 'popmhuxian', params: asked })
    expect(popup().title).toBe('班组长开机率(2024-05-01)')
  })

  test('the chart of the times draws columns 1, 8 and 4, and a turn loads', async () => {
    // One name, then eight columns that each hold their own position as the figure. The numbers 1,
    // 8 and 4 in the tooltip thus tell which columns were drawn.
    const mapList = [['上午'], ...[1, 2, 3, 4, 5, 6, 7, 8].map(at => [String(at)])]
    answer('GET /tongji/map_huxianyuanMonththTimeList', () => ({ mapList }))
    const screen = await opened(monthOpenRateCtrl)
    // Turning the strip is enough to load, with no month tapped: it asks for November 2023, six
    // months before the fixed May.
    await months(screen).TurnRight()
    expect(last().params).toEqual({ startDateStr: '2023-11-01' })
    expect(chart(screen).tooltip.formatter([{ dataIndex: 0 }])).toBe(
      '上午:\n设备主人 : 1人\n班组长 : 8人\n总开机率 : 4%',
    )
  })
})

describe('the cities', () => {
  test('their patrols open on now and say so, whatever the strip shows; only a tap loads', async () => {
    // Puts the shared month at December 2023, so that a request built from it and not from the
    // clock would show.
    Object.assign(context, { time_year: 2023, time_month: 12 })
    const screen = await opened(diShiXSTongjiCtr)
    await months(screen).TurnLeft()
    expect(client.requests).toHaveLength(1)
    expect(last().params).toEqual({ startDateStr: '2024-05-15 14:03:09' })
    expect(screen.latest.caption).toBe('2024年5月')
    await months(screen).choose(3)
    // A chosen month is sent as one second past midnight on its first day, whereas the opening
    // request has the current time.
    expect(last().params).toEqual({ startDateStr: '2024-03-01 00:00:01' })
    expect(screen.latest.caption).toBe('2024年3月')
  })

  test('their staff keeps its day through a turn', async () => {
    const screen = await opened(diShiRYTongjiCtr)
    const week = screen.table.period as WeekStrip
    await week.TurnRight()
    expect(client.requests).toHaveLength(1)
    expect(screen.latest.caption).toBe('2024-05-15')
    // The turn moved the strip without asking. Its first day is now 2 May: the seven days up to
    // the 15th begin on the 9th, and those before them on the 2nd.
    await week.choose(0)
    expect(last()).toEqual({ path: 'getDiShiRYTongJi', params: { sbsj: '2024-05-02' } })
  })
})

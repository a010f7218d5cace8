/*
 * Checks which request the statistics panel sends for a choice of month, quarter or year, and
 * which answers it keeps. Most tests call the controller and read the recorded requests; one
 * mounts the component to read its failure text, and the last two check the chart helpers alone.
 * The clock stands at 8 May 2026 when a test begins, so month 5 and quarter 2 are the defaults.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { context } from '@/core/context'
import { answer, asked, client, opened, openScreen, settled, signIn, silence } from '../../../test/client'
import { monthChoices, quarterChoices, statsPanelCtrl } from './statsPanel'
import StatsPanel from './statsPanel.vue'
import { charts, share, stackedBars } from './statsPanelCharts'

// it draws on a canvas, which tests do not have
vi.mock('@/kit/chart/Chart.vue', () => ({ default: () => null }))

// Date counts months from 0, so 4 is May; its quarter is ceil(5 / 3) = 2.
beforeEach(() => void vi.setSystemTime(new Date(2026, 4, 8)))
const open = async (who: string) => {
  signIn(who)
  const ctrl = await opened(statsPanelCtrl)
  // What opening the panel has sent is dropped, so that the tests see the requests of their own
  // steps.
  client.requests = []
  return ctrl
}
const last = () => {
  const { key, params } = client.requests.at(-1)!
  return { path: key.split('/').pop(), ...params }
}

test('the chosen month or quarter stands first, the others in their order', () => {
  const months = monthChoices(2026, 5)
  expect(months.map(month => month.id)).toEqual([5, 1, 2, 3, 4, 6, 7, 8, 9, 10, 11, 12])
  expect(months.slice(0, 2)).toEqual([
    { id: 5, name: '2026-05', checked: 'true' },
    { id: 1, name: '2026-01', checked: 'false' },
  ])
  expect(quarterChoices(2026, 3).map(quarter => quarter.name)).toEqual([
    '2026年第3季度',
    '2026年第1季度',
    '2026年第2季度',
    '2026年第4季度',
  ])
})

test('a leader sees the department, by month, quarter and year', async () => {
  const ctrl = await open('wangfang')
  expect(context.statsPanelRole).toBe('yjbzz')
  expect(ctrl.barCharts.value).toHaveLength(3)
  await ctrl.choseSelect(2)
  const base = { deptId: context.user.deptId, year: '2026' }
  expect(last()).toEqual({ ...base, path: 'deptMonthTJIndex', type: '2', currQuarter: '2', month: '5' })
  // By quarter, a new year goes to the yearly path; a department stays on the monthly path only
  // while it looks at months.
  await ctrl.changeYearSelect({ year: 2024 })
  expect(last()).toEqual({ ...base, path: 'deptYearTJIndex', type: '2', year: '2024' })
  await ctrl.changeJdSelect({ jdNum: 4 })
  expect(last()).toMatchObject({ path: 'deptMonthTJIndex', currQuarter: '4', year: '2024' })
  await ctrl.choseSelect(3)
  const wholeYear = { ...base, path: 'deptYearTJIndex', type: '3', year: '2024' }
  expect(last()).toEqual(wholeYear)
  // folded and unfolded
  client.requests = []
  // '1' loads nothing. '0' repeats the last load with its path and type, so the panel unfolds on
  // the whole year.
  for (const flag of ['1', '0']) await ctrl.hideShowFunc(flag)
  expect(last()).toEqual(wholeYear)
})

test('a lineman sees his own figures when he opens the panel', async () => {
  const ctrl = await open('liwei')
  expect(context.statsPanelFlag).toBe('1')
  expect(ctrl.barCharts.value).toBeUndefined()
  await ctrl.hideShowFunc('0')
  expect(client.requests.map(seen => seen.key.split('/').pop())).toEqual(['deptUserTJIndex', 'deptUserTotayTJIndex'])
  expect(ctrl.barCharts.value).toHaveLength(1)
  await ctrl.changeYearSelect({ year: 2025 })
  expect(last()).toMatchObject({ path: 'deptUserYearTJIndex', type: '1', opuserId: 'u-liwei', currQuarter: '2' })
  // in a past year a cleared month is January, in this year the month stays
  await ctrl.changeMonthSelect({})
  expect(last()).toMatchObject({ path: 'deptUserTJIndex', year: '2025', month: '1' })
  // A cleared year falls back on 2026. As that is the current year, clearing the month afterwards
  // leaves the chosen 3.
  await ctrl.changeYearSelect({})
  await ctrl.changeMonthSelect({ month: 3 })
  await ctrl.changeMonthSelect({})
  expect(asked('POST /deptPatrolTJ/deptUserTJIndex')).toMatchObject({ year: '2026', month: '3' })
})

test("the day's progress is that of now when the user comes back from a tower", async () => {
  signIn('liwei')
  const today = 'POST /deptPatrolTJ/deptUserTotayTJIndex'
  const { ctrl, cover, show } = openScreen(statsPanelCtrl)
  await ctrl.hideShowFunc('0')
  answer(today, () => ({ t: { deptPatrolTJApp: { allNums: 9 } } }))
  cover()
  await settled(show())
  expect(ctrl.summary.value?.deptPatrolTJApp?.allNums).toBe(9)
})

test('charts left open are asked for again, and go on with the calendar unless another period was chosen', async () => {
  signIn('wangfang')
  const { ctrl, cover, show } = openScreen(statsPanelCtrl)
  // The callers do not wait, so the request has to be sent while `show` runs.
  const comeBackOn = (day: Date) => (vi.setSystemTime(day), cover(), show())
  // The panel still stood on May, the current month until now, so it moves on to June.
  comeBackOn(new Date(2026, 5, 1))
  expect(last()).toMatchObject({ path: 'deptMonthTJIndex', year: '2026', month: '6' })
  // March is not the current month. In January 2027 the panel therefore keeps March 2026, and just
  // the list of years is renewed.
  await ctrl.changeMonthSelect({ month: 3 })
  client.requests = []
  comeBackOn(new Date(2027, 0, 2))
  expect(last()).toMatchObject({ path: 'deptMonthTJIndex', year: '2026', month: '3' })
  expect(ctrl.panel.yearList[0].id).toBe(2027)
})

test('a slow answer does not replace the figures of a later choice', async () => {
  const ctrl = await open('wangfang')
  let slow = (_answer: unknown) => {}
  answer('POST /deptPatrolTJ/deptMonthTJIndex', () => new Promise(resolve => (slow = resolve)))
  await settled(ctrl.choseSelect(2))
  answer('POST /deptPatrolTJ/deptYearTJIndex', () => ({ t: { monthData: ['later'] } }))
  await ctrl.choseSelect(3)
  // Opening was load 1, the quarter load 2 and the year load 3. The answer to load 2 comes when 3
  // is the latest, and is dropped.
  await settled(slow({ t: { monthData: ['sooner'] } }))
  expect(ctrl.barCharts.value?.[0].option.xAxis).toMatchObject({ data: ['later'] })
})

test('figures that stay after a failed load are said to be those of the last one', async () => {
  signIn('wangfang')
  const page = document.createElement('div')
  const app = createApp(StatsPanel)
  // The load throws its failure on after setting `failed`; the empty handler swallows what of it
  // reaches Vue.
  app.config.errorHandler = () => {}
  app.mount(page)
  await settled()
  // The first load has been answered by now, so there are figures that can stay.
  answer('POST /deptPatrolTJ/deptMonthTJIndex', silence)
  ;[...page.querySelectorAll('button')].find(button => button.textContent === '季')!.click()
  await settled()
  expect(page.textContent).toContain('加载失败，以下是上一次查询的结果')
  app.unmount()
})

// 3 of 30 is 10%, wide enough for the label; 2 of 30 rounds to 7%, so the label takes 36. A total
// of 0 gives a bar of 0 instead of a division by zero.
test.each([
  [3, 30, { barWidth: 10, labelWidth: 10 }],
  [2, 30, { barWidth: 7, labelWidth: 36 }],
  [0, 0, { barWidth: 0, labelWidth: 36 }],
])('%s of %s take %s', (count, all, widths) => expect(share(count, all)).toEqual(widths))

test('a bar tells its parts and their sum', () => {
  const option = stackedBars({ monthData: ['08'] }, charts.yjbzcy[0], '2026-05-') as any
  const parts = [3, 4, 5].map(value => ({ name: '08', marker: '●', value }))
  expect(option.tooltip.formatter(parts)).toBe('2026-05-08\n●3基\n●4基\n●5基\n合计：12基')
})

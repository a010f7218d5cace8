/*
 * Runs the panels of a line, a tower and a station from their controllers down to the simulated
 * server. A test usually sets the answers first, opens a panel, lets its requests settle, and then
 * reads the figures, the screen that was opened, or the requests sent. Much of it concerns timing
 * and failure: answers that come late, are refused or stay away must not leave figures under a
 * subject or period they do not belong to. There "—" stands for a figure that is not known, as
 * opposed to a zero that the server's answer implies.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { getYzChart } from './charts'
import { deptTzTjCtrl } from './deptTzTj'
import { lineTzTjCtrl } from './lineTzTj'
import { towerTzTjCtrl } from './towerTzTj'

beforeEach(() => {
  // the figures begin as those of this year: in the first days of January there are none
  vi.setSystemTime(new Date(2026, 11, 15, 10))
  signIn()
})
const line = (lineIds = 'l-qd') => opened(() => lineTzTjCtrl({ item: { type: 'line', lineIds } }))
const tower = (towerIds = 'l-qd-007') => opened(() => towerTzTjCtrl({ item: { type: 'tower', towerIds } }))

test('a new period renews what belongs to it, and nothing else', async () => {
  // Set before the panel opens, because the panel takes its end date from the context and the date
  // picker then uses that date as its upper limit.
  context.jcRwEndCreateDate = '2026-06-30'
  const panel = await line()
  expect(panel.period.range.end).toBe('2026-06-30')
  // Forgets the requests made on opening, so that the list below holds just those caused by the
  // new date.
  client.requests = []
  const chosen = panel.period.openBeginDatePicker()
  expect(feedback.popups[0].props).toMatchObject({ min: '2000-01-01', max: '2026-06-30' })
  feedback.popups[0].done('2026-02-01')
  await chosen
  // The ledger entry of the line does not depend on the period and is not asked for again.
  expect(client.requests.map(({ key }) => key)).toEqual([
    'GET /olvuDetectionTj/getAllSumData',
    'GET /dsjTj/yhQxData',
    'GET /dsjTzTj/getScribblingsByLineOrTower',
  ])
  expect(asked('GET /dsjTj/yhQxData')).toMatchObject({ startDate: '2026-02-01', endDate: '2026-06-30', lineId: 'l-qd' })
  // The chosen date is also written to the context, where other screens find it.
  expect(context.jcRwBeginCreateDate).toBe('2026-02-01')
  // another screen has unset the period; the panel's lists still get the one that it shows
  context.jcRwBeginCreateDate = undefined
  panel.shared.gotoYhQx(1)
  const period = { startDate: '2026-02-01', endDate: '2026-06-30' }
  expect(shownScreen()!.params).toEqual({ dangerRecord_search: { type: 1, lineId: 'l-qd', ...period } })
  panel.gotoNotes()
  expect(shownScreen()!.params).toMatchObject({ xsTjLineId: 'l-qd', jcRwBeginCreateDate: '2026-02-01' })
})

test('a late answer about an earlier period does not stand under the new dates', async () => {
  const panel = await line()
  const keys = ['/olvuDetectionTj/getAllSumData', '/dsjTj/yhQxData', '/dsjTzTj/getScribblingsByLineOrTower']
  // One object serves all three requests: each reads its own member, and the same number in each
  // tells which round an answer belongs to.
  const figures = (of: number) => ({ jcrwwcl: of, qxYhData: [{ type: 1, allsum: of }], count: of })
  const waiting: (() => void)[] = []
  const choose = async (day: string) => {
    // Fixed once per call: the first call finds `waiting` empty and holds its answers back with
    // the number 1, the second finds three entries and answers at once with 2.
    const late = !waiting.length
    for (const key of keys) {
      const t = figures(late ? 1 : 2)
      const reply = () =>
        late ? new Promise(resolve => waiting.push(() => resolve({ status: '0', t }))) : { status: '0', t }
      answer(`GET ${key}`, reply)
    }
    void panel.period.openBeginDatePicker()
    await settled(feedback.popups.at(-1)!.done(day))
  }
  await choose('2026-02-01')
  await choose('2026-03-01')
  // The answers for February arrive only now, after those for March are on the panel.
  for (const arrive of waiting) arrive()
  await settled()
  const { jcData, yhData } = panel.shared.figures
  // Proves that all three early answers were really held back; otherwise the figures below would
  // show nothing about lateness.
  expect(waiting.length).toBe(3)
  expect(jcData.jcrwwcl).toBe(2)
  expect(yhData.allsum).toBe(2)
  expect(panel.wtData.value.wts).toBe(2)
})

test('where those of a new period do not come, the figures of the earlier one do not stand under it', async () => {
  const panel = await line()
  const shown = () => [panel.shared.figures.yhData.allsum, panel.shared.figures.jcData.jcSumNum, panel.wtData.value.wts]
  // Every figure must first be a number other than zero, or the dashes at the end would not prove
  // that anything was emptied.
  expect(shown().every(Number)).toBe(true)
  for (const key of ['/olvuDetectionTj/getAllSumData', '/dsjTj/yhQxData', '/dsjTzTj/getScribblingsByLineOrTower'])
    answer(`GET ${key}`, silence)
  // The failure is passed on to the caller of the picker. It is expected here, and uncaught it
  // would fail the test run.
  panel.period.openBeginDatePicker().catch(() => {})
  await settled(feedback.popups.at(-1)!.done('2026-02-01'))
  // The old figures give way to dashes instead of staying under the new date, and the panel knows
  // that it failed.
  expect([shown(), panel.figures.state]).toEqual([['—', '—', '—'], 'failed'])
})

test('figures are read as numbers, and what the server leaves out is zero', async () => {
  answer('GET /trans/getXsSumTj', () => ({ list: [] }))
  answer('GET /dsjTj/yhQxData', () => ({
    status: 0,
    t: { qxYhData: [{ type: '1', wbhsum: 1, allsum: 8, ybhv: '87.50' }] },
  }))
  const { figures } = (await line()).shared
  expect(figures.xsData).toEqual({ gtddl: '0%', uavddl: '0%', rxddl: '0%', zyxsl: '0%', zxxsl: '0%' })
  // The type comes as the text "1" and the rate as "87.50"; the panel still finds the entry and
  // holds 87.5. No entry of the other type was sent, hence the zeros below.
  expect(figures.yhData.ybhv).toBe(87.5)
  expect(figures.qxData).toEqual({ wbhsum: 0, allsum: 0, ybhv: 0 })
})

// The server's own words are shown when it gives a reason; with `null` a general message takes
// their place.
test.each([
  ['统计失败', '统计失败'],
  [null, '操作未完成，请重试!'],
])('a figure refused with %j is told, and the others stand', async (flag, told) => {
  answer('GET /dsjTj/yhQxData', () => ({ status: '9', flag }))
  const panel = await line()
  expect(question()).toMatchObject({ title: '提示', text: told })
  // The ledger entry and the notes come from other requests, which the refusal of this one does
  // not disturb.
  expect(panel.dataMap.value.lineName).toBe('220kV泉东线')
  expect(panel.wtData.value.wts).toBe(5)
})

test('the patrol rates open on a line only when the user went into its figures', async () => {
  const panel = await line()
  // Merely opening the panel and moving on to some screen must leave the line out of the context;
  // `gotoYhQx` puts it there.
  goto('login')
  expect(context.xsTjLineId).toBeUndefined()
  panel.shared.gotoYhQx(2)
  expect(context.xsTjLineId).toBe('l-qd')
})

test('a line opens its patrolled towers, its ledger and its equipment', async () => {
  const panel = await line()
  // Not awaited yet: the promise waits for a choice from the sheet, which is made on the next
  // line.
  const opened = panel.shared.xsQueryTowerDetail({ key: 'uavddl', label: '机巡到位率', machineFlag: '1' })
  await tapSheet('未巡视杆塔')
  await opened
  expect(shownScreen()).toMatchObject({ name: 'xsTowerDetail', params: { type: 2, lineId: 'l-qd', machineFlag: '1' } })
  panel.gotoTzDetail()
  expect(shownScreen()).toEqual({ name: 'taiZhangForm', params: { item_detail: { id: 'l-qd', show: '1' } } })
  panel.goToPath('dsjAccrossList')
  const item = { lineId: 'l-qd', lineName: '220kV泉东线' }
  expect(shownScreen()).toMatchObject({ name: 'dsjAccrossList', params: { item, type: 'SK' } })
})

test('a tower panel hands its lists the tower that was found last', async () => {
  const panel = await tower('l-qd-032')
  expect(panel.tower.value.towerName).toBe('220kV泉东线032号杆塔')
  expect(panel.wtData.value.wts).toBe(1)
  // The list matches exactly one request, so opening the panel asks for the tower once.
  expect(askedAll('GET /dsjTj/towerBaseData')).toEqual([expect.anything()])
  panel.detail.dinwei('l-qd-010')
  await settled()
  expect(panel.dangerRecordDatacount.value).toBe(1)
  panel.gotoDetailList('scribblingsTzList')
  // The list gets the tower that `dinwei` chose, not `l-qd-032`, with which the panel was opened.
  expect(shownScreen()).toMatchObject({ name: 'scribblingsTzList', params: { tjTower: 'l-qd-010' } })
})

test('a slow answer about another tower does not overwrite the one now shown', async () => {
  // Gets the resolver of the held answer as soon as the request is made, so that the test decides
  // when tower 007 arrives.
  let arrive = (_answer: unknown) => {}
  answer('GET /dsjTj/towerBaseData', () => new Promise(resolve => (arrive = resolve)))
  const panel = await tower('l-qd-007')
  // Replaced before the subject changes, so that the request for 008 is answered at once while the
  // one for 007 is still open.
  answer('GET /dsjTj/towerBaseData', () => ({ status: '0', t: { basCTower: { towerName: '008' } } }))
  panel.detail.dinwei('l-qd-008')
  await settled()
  await settled(arrive({ status: '0', t: { basCTower: { towerName: '007' } } }))
  expect(panel.tower.value.towerName).toBe('008')
  // Only the latest load decides the state, so the late answer cannot change it either.
  expect(panel.figures.state).toBe('ready')
})

test('nothing of one line or tower stays on the panel of the next, whose answers do not come', async () => {
  // Both panels load fully while the network is up, which gives them something to lose when it
  // goes.
  const [ofLine, ofTower] = [await line(), await tower()]
  client.network = 'none'
  ofLine.detail.dinwei('l-ds')
  ofTower.detail.dinwei('l-ds-003')
  await settled()
  const { xsData, jcData } = ofLine.shared.figures
  expect(ofLine.dataMap.value).toEqual({})
  expect([ofLine.wtData.value.wts, xsData.gtddl, jcData.jcrwwcl]).toEqual(['—', '—', '—'])
  // with the last tower's entry it would open the new one on the wrong line
  ofTower.gotoTzDetail()
  expect([ofTower.wtData.value.wts, ofTower.dangerRecordDatacount.value]).toEqual(['—', '—'])
  // an empty list would say that there are no records
  expect([ofTower.xsData.value, ofTower.jkDataList.value]).toEqual([undefined, undefined])
  // `gotoTzDetail` did nothing, because the new tower's entry has not come.
  expect(shownScreen()).toBeUndefined()
})

type LinePanel = ReturnType<typeof lineTzTjCtrl>
// Both ways must bring back everything. A new period normally renews only its own figures, but
// after a failure `renew` runs the full load, which is why the line's name is there in the second
// case too.
test.each([
  ['by "重试"', ({ figures }: LinePanel) => figures.reload()],
  [
    'with those of another period',
    ({ period }: LinePanel) => {
      // The promise is kept while the popup is answered and then returned, so that the test waits
      // for the renewed figures.
      const chosen = period.openBeginDatePicker()
      feedback.popups.at(-1)!.done('2026-02-01')
      return chosen
    },
  ],
])('figures that could not be had are asked for again %s', async (_, ask) => {
  client.network = 'none'
  const panel = await line()
  expect(panel.figures.state).toBe('failed')
  client.network = 'wifi'
  await ask(panel)
  expect(panel.figures.state).toBe('ready')
  expect(panel.dataMap.value.lineName).toBe('220kV泉东线')
})

test('patrols of a tower come with another success than the rest', async () => {
  // Status "0" counts as a refusal here, and the flag is shown as its reason, while the request
  // below succeeds with the same status.
  answer('GET /dsjTzTj/getTztjYjzInfoDetailByYjz', () => ({ status: '0', flag: '没有权限', t: { list: [{}] } }))
  // The list holds one entry although the count is 0; the panel shows no records.
  answer('POST /recordYJ/getNewdangerRecord', () => ({ status: '0', t: { count: 0, newdangerRecordList: [{}] } }))
  const panel = await tower()
  expect(question()!.text).toBe('没有权限')
  expect(panel.xsData.value).toBeUndefined()
  expect(panel.dangerRecordDataList.value).toEqual([])
})

test('without its ledger entry nothing of a tower opens', async () => {
  // The status is "0" but there is no tower in the answer, so the three attempts below have
  // nothing to open with.
  answer('GET /dsjTj/towerBaseData', () => ({ status: '0' }))
  const panel = await tower()
  panel.open('photos')
  panel.gotoTzDetail()
  panel.open('conductor')
  expect(shownScreen()).toBeUndefined()
})

// The entry may hold its position under either pair of names, and both lead to the same request.
// With neither, the position comes from the map, so only the leading digits are checked.
test.each([
  ['in one pair', { latitudeGps: '36.66', longitudeGps: '117.05' }, { wdgps: '36.66', jdgps: '117.05' }],
  ['in the other', { wdgps: '36.66', jdgps: '117.05' }, { wdgps: '36.66', jdgps: '117.05' }],
  ['on the map alone', {}, { wdgps: expect.stringMatching(/^36/), jdgps: expect.stringMatching(/^117/) }],
])('the way to a tower that has its place %s', async (_, place, expected) => {
  answer('GET /dsjTj/towerBaseData', () => ({
    status: '0',
    t: { basCTower: { id: 't', towerName: '007号', ...place } },
  }))
  const panel = await tower()
  await settled(panel.daohang())
  await tapSheet('步行')
  expect(asked('GET /bas/changeGpsToBaidu')).toEqual(expected)
})

test('a tower without a place says so', async () => {
  answer('GET /dsjTj/towerBaseData', () => ({ status: '0', t: { basCTower: { id: 't', towerName: '007号' } } }))
  // With no line found the map draws no tower either, which takes away the last source of a
  // position.
  answer('GET /bas/findLineByIds', () => [])
  await (await tower()).daohang()
  expect(toasts()).toContain('杆塔没有坐标，无法导航')
})

test('the map takes the room that the panel leaves', async () => {
  const { sheet, detail, showDitu } = await tower()
  // Applied in this order, each starting from the height the one before left. From half the panel
  // goes up to full, down to half, and then `changeHight` switches to collapsed and back before
  // `showDitu` collapses it.
  const heights = [sheet.changeHightUp, sheet.changeHightDown, sheet.changeHight, sheet.changeHight, showDitu]
  const [collapsed, half, full] = sheet.anchors
  expect(heights.map(change => (change(), sheet.height.value))).toEqual([full, half, collapsed, half, collapsed])
  await settled()
  // The map is told the smaller of the current height and half, here the collapsed 70.
  expect(detail.map.covered.bottom).toBe(collapsed)
})

test('a station shows its posts, and hands its lists the station', async () => {
  const panel = await opened(() => deptTzTjCtrl({ item: { type: 'office', officeIds: 'o-1' } }))
  expect(asked('GET /trans/getXsSumTj')).toEqual({ tjtype: '7', officeId: 'o-1' })
  expect(panel.dataMap.value).toMatchObject({ officeName: '输电运维一班', yzcou: 10 })
  panel.gotoList('lineList')
  expect(shownScreen()).toMatchObject({ name: 'lineList', params: { tjdeptId: 'o-1' } })
})

test('the patrols of a station that did not come do not stand there as none', async () => {
  answer('GET /trans/getXsSumTj', silence)
  const panel = await opened(() => deptTzTjCtrl({ item: { type: 'office', officeIds: 'o-1' } }))
  // Without an answer the number of patrols is unknown, so the link carries a dash; a 0 would
  // claim that there were none.
  expect(panel.links.value.at(-1)![0]).toBe('巡视记录 —')
  expect(panel.shared.figures.xsData.xunshiRate).toBe('—')
})

test('a station whose server calls its counts otherwise shows none, and leads to its patrols', async () => {
  // The answer has no name and lacks the counts of towers and staff. The panel falls back to a
  // general title and shows those two links without a number.
  answer('GET /dsjTzTj/getTztjYjzInfo', () => ({ list: [{ yzcou: '4', linecou: 2 }] }))
  answer('GET /trans/getXsSumTj', () => ({ list: [] }))
  const panel = await opened(() => deptTzTjCtrl({ item: { type: 'office', officeIds: 'o-1' } }))
  expect(panel.subject.value).toBe('运检站')
  expect(panel.links.value.map(([text]) => text)).toEqual(['线路 2', '杆塔', '人员', '巡视记录 0'])
  expect(panel.shared.figures.xsData.xunshiRate).toBe('0%')
  panel.gotoList('xsTzList')
  expect(shownScreen()).toMatchObject({ name: 'xsTzList', params: { tjdeptId: 'o-1' } })
})

// The values are percentages of the total, and the small posts are stacked on the central ones: of
// 10 posts, 3 central reach 30 and 5 more reach 80. A total of 0 must give zeros, not the result
// of a division by zero.
test.each([
  [10, 5, 3, [100, 80, 30]],
  [0, 0, 0, [100, 0, 0]],
])('of %i posts %i small and %i central ones reach up to %j', (total, small, central, reach) => {
  const { series, title } = getYzChart(total, small, central) as { series: { data: number[] }[]; title: object }
  expect(series.map(one => one.data[0])).toEqual(reach)
  expect(title).toMatchObject({ text: String(total) })
})

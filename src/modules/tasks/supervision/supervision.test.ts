/*
 * Checks what the supervision screens ask the server, what they show and where they lead. A test
 * opens a controller, acts on it as a user would, and compares the recorded requests, whose
 * parameters are strings; asked gives the latest request under a method and path, askedAll gives
 * them in order. A reply changed with answer holds from then on, so its place before or after
 * opened decides whether the first load gets it. Another user or setting must likewise be in place
 * before the controller is opened.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { tapField } from '../../../../test/forms'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { locals, saveSetting } from '@/core/locals'
import { goto, leave, resumes, stack } from '@/core/screens'
import { keptDays } from '@/kit/dates/keptDays'
import type { ListFilter } from '@/kit/filter/listFilter'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  openScreen,
  settled,
  sheet,
  shownScreen,
  signIn,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { menuOfBottom_yjCtrl } from './menuOfBottom_yj'
import { monthTaskCtrl } from './monthTask'
import { olvuJobOpCompletedCtrl } from './olvuJobOpCompleted'
import { queryTowerOpCtrl, queryTowerOpTowersCtrl } from './queryTowerOp'
import { richangyujingCtrl } from './richangyujing'
import { wodeyuqiCtrl } from './wodeyuqi'
import { yujingtongjiCtrl } from './yujingtongji'

beforeEach(() => {
  // Only Date is faked, so real timers still run and waiting code can go on. Months count from 0,
  // which makes this 20 November 2025.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 10, 20, 10) })
  signIn('wangfang')
})
/** Starts something that asks, and answers its sheets. */
async function choosing(start: () => unknown, ...taps: string[]) {
  // The start is not awaited here: it ends only once its sheets are answered, so awaiting it first
  // would hang. The wait at the end also passes on its failure.
  const done = start()
  await settled()
  for (const text of taps) await tapSheet(text)
  await done
}
/**
 * Without taps it suits a field that opens no sheet, such as the person for a lineman below.
 */
const choose = (filter: ListFilter, key: string, ...taps: string[]) =>
  choosing(() => tapField(filter.conditions, filter.form, key), ...taps)

test('a month whose tasks the server refuses to list does not pass for one without tasks', async () => {
  const { report } = await opened(monthTaskCtrl)
  // Set after opening, so the first load succeeds and only the explicit one is refused.
  answer('GET /task/findTaskAnaylzeList', () => ({ status: '0', flag: '查询失败' }))
  // The refusal must reach the caller as a rejection, besides marking the report as failed and
  // showing the server's flag.
  await expect(report.load()).rejects.toThrow()
  expect([report.latest.failed, toasts()]).toEqual([true, ['查询失败']])
})

test('the monthly analysis sends only what is chosen, and not again for the choice in force', async () => {
  const { report } = await opened(monthTaskCtrl)
  const [owner, type] = report.table.views[0].choosers!
  const key = 'GET /task/findTaskAnaylzeList'
  await choosing(() => report.choose(owner), '李伟')
  await choosing(() => report.choose(type), '特殊巡视')
  // The repeated choice must ask nothing: the opening and four choices make only four requests.
  await choosing(() => report.choose(type), '特殊巡视')
  // "全部" takes the manager out of the parameters, while the type chosen before it stays in force.
  await choosing(() => report.choose(owner), '全部')
  const month = { monthStr: '2025-11', officeId: 'o-1' }
  expect(askedAll(key).map(seen => seen.params)).toEqual([
    month,
    { ...month, manager: 'u-liwei' },
    { ...month, manager: 'u-liwei', type: '4' },
    { ...month, type: '4' },
  ])
})

test('no overdue tower of one month stays under the next', async () => {
  const screen = await opened(() => wodeyuqiCtrl({ xunshiDalei: 2 }))
  expect(screen.look(screen.rows[0]).lines).toEqual(['特殊'])
  // wodeyuqiCtrl expects status '0', so '1' is a refusal; the rows of the month before must go
  // even then.
  answer('POST /task/getWoDeYuQi', () => ({ status: '1' }))
  // A turn moves the strip by six months, here from 2025-11 back to 2025-05. The check of the kind
  // is there for the types; were the turn skipped, the expected month below would fail.
  if (screen.period?.kind === 'month') await screen.period.TurnRight()
  await settled()
  expect(asked('POST /task/getWoDeYuQi')).toEqual(expect.objectContaining({ yuefen: '2025-05', xunshiDalei: '2' }))
  expect(screen.rows).toEqual([])

  // the other tab shows the month that was tapped in this one
  if (screen.period?.kind === 'month') await screen.period.choose(3)
  await opened(() => wodeyuqiCtrl({ xunshiDalei: 1 }))
  expect(asked('POST /task/getWoDeYuQi')).toMatchObject({ yuefen: '2025-03', xunshiDalei: '1' })
})

test.each([
  ['1', 'richangyujing'],
  ['2', 'richangyujing'],
  ['3', 'wodeyuqi'],
  ['4', 'wodeyuqi'],
])('under patrol model %s the periodic warnings are %s', async (model, state) => {
  saveSetting('XUNSHI_MODEL_ALL', model)
  // The menu begins on the other tab, so that the tap is a real change.
  await openScreen(() => menuOfBottom_yjCtrl('teshu')).ctrl.tap('zhouqi')
  expect(shownScreen()).toMatchObject({ name: state, params: { item: 'zhouqi' } })
})

test('the daily warnings are the periodic tab also where tasks drive the patrols, whatever was opened last', async () => {
  saveSetting('XUNSHI_MODEL_ALL', '4')
  // A kept choice of the special tab must not win over the tab that is handed to the menu.
  locals.setObject('tiaozhanPage_yj', { type: 'teshu', url: 'wodeyuqi_teshu' })
  const { selected, tap } = openScreen(() => menuOfBottom_yjCtrl('zhouqi')).ctrl
  expect(selected).toBe('zhouqi')
  await tap('teshu')
  expect(shownScreen()!.name).toBe('wodeyuqi_teshu')
})

test('a search in the warnings covers all lines, and is forgotten with the way back to them', async () => {
  const { screen, towerFilter, showLines, period, view } = await opened(richangyujingCtrl)
  const towers = 'POST /xunshi/popsbzyxjmx'
  await screen.open(screen.rows[1])
  expect(asked(towers)).toMatchObject({ lineId: 'l-qd', startDateStr: '2025-11-01', unitid: 'o-1', shudihua: '1' })
  // The spaces test the trimming, and type '1' must arrive as sankuaid instead of type.
  Object.assign(towerFilter.form, { towerName: ' 泰泉 ', type: '1' })
  await towerFilter.search()
  // Equality of the whole object also proves that lineId is gone: the search shows the towers of
  // `{}`, that is of all lines.
  expect(asked(towers)).toEqual({
    startDateStr: '2025-11-01',
    unitid: 'o-1',
    shudihua: '1',
    towerName: '泰泉',
    signDistance: '',
    sankuaid: '1',
  })
  // Loading the lines resets the tower filter, so the next line opens without the conditions of
  // the search.
  await showLines()
  await screen.open(screen.rows[0])
  expect(asked(towers)).not.toHaveProperty('sankuaid')
  // A tap on the tab already shown must also lead from the towers to the lines.
  await screen.show(screen.tab)
  expect(view.towersOf).toBeUndefined()
  await screen.open(screen.rows[0])

  // Emptying the record lets the next check prove that turning the strip sends nothing and leaves
  // the listed month alone.
  client.requests = []
  await period.TurnLeft()
  expect({ requests: client.requests, month: view.month }).toEqual({ requests: [], month: '2025-11' })
  // Tapping a tab takes over the month of the strip, now six months on: 2026-05.
  await screen.show('2')
  expect(asked('GET /xunshi/getBzAllLine2')).toMatchObject({ startDateStr: '2026-05-01' })
})

test('while the strip is only turned, a line leads to the towers that it counts, and a return renews them', async () => {
  const { screen, period } = await opened(richangyujingCtrl)
  await period.TurnLeft()
  await screen.open(screen.rows[1])
  // An absence of 20 minutes, in milliseconds, is long enough to renew the list. Both requests
  // must use the listed month, not the one the strip was turned to.
  await settled(resumes.tell(20 * 60_000))
  expect(askedAll('POST /xunshi/popsbzyxjmx').map(({ params }) => params.startDateStr)).toEqual([
    '2025-11-01',
    '2025-11-01',
  ])
})

test('the way back from the towers of a line leads to the lines, and only then out of the warnings', async () => {
  goto('index')
  goto('richangyujing', {})
  // Running in the life of the topmost screen lets leave() consult the guard that the controller
  // sets with beforeLeaving.
  const ctrl = await opened(richangyujingCtrl, stack.at(-1)!.life)
  await ctrl.screen.open(ctrl.screen.rows[1])
  // The guard answers false while towers are shown and loads the lines instead; the second leave
  // finds no towers and goes through.
  await leave()
  expect([shownScreen()!.name, ctrl.view.towersOf]).toEqual(['richangyujing', undefined])
  await leave()
  expect(shownScreen()!.name).toBe('index')
})

test('the detection warnings offer this month and the next two, across the new year', async () => {
  // A month before the offered ones must be replaced on opening by the first of them, 2025-11.
  context.jc_month = '2025-10'
  const { screen, months, chooseMonth } = await opened(richangyujingCtrl)
  expect(months.value.map(month => month.value)).toEqual(['2025-11', '2025-12', '2026-01'])
  await screen.show('3')
  expect(asked('POST /olvuDetectionWarn/findPageByLineMonth')).toMatchObject({ month: '2025-11' })
  // The list restarts for the new month, hence page 1 again.
  await chooseMonth('2026-01')
  expect(asked('POST /olvuDetectionWarn/findPageByLineMonth')).toMatchObject({ month: '2026-01', pageNo: '1' })
})

test("an office's area goes with the first page of the owners only, however often that is asked for", async () => {
  const key = 'POST /xunshi/olvuTowerOwnerZXList'
  // The first search fails, so the retry must send shudihua '1' again; a flag used up by the
  // failed request would show here.
  answer(key, () => ({ status: '0', flag: '系统繁忙' }))
  const screen = await opened(yujingtongjiCtrl)
  await choose(screen.filter!, 'major', '专项巡视')
  await choose(screen.filter!, 'unitid', '输电运维二班')
  await screen.filter!.search()
  answer(key, () => ({ status: '1', t: Array.from({ length: 20 }, () => ({})) }))
  await screen.list.retry()
  await screen.list.loadMore()
  await screen.list.refresh()
  expect(askedAll(key).map(({ params }) => params)).toMatchObject([
    { currentPage: '1', unitid: 'o-2', shudihua: '1' },
    { currentPage: '1', unitid: 'o-2', shudihua: '1' },
    { currentPage: '2', unitid: 'o-2', shudihua: '0' },
    { currentPage: '1', unitid: 'o-2', shudihua: '1' },
  ])
  // After the reset the other kind of patrol is listed from its first page, without the 20 rows of
  // the former list.
  await settled(screen.filter!.reset())
  expect(asked('POST /xunshi/olvuTowerOwnerZYList')).toMatchObject({ currentPage: '1' })
  expect(screen.rows.length).toBeLessThan(20)
})

test('the tower query shows a tab again without asking, but never a list that a name had narrowed', async () => {
  const screen = await opened(queryTowerOpCtrl)
  await screen.show('2')
  await screen.show('1')
  expect(askedAll('GET /bas/getBanzuAndLineNum').length).toBe(1)
  // after a while the other tab is outdated too
  await settled(resumes.tell(20 * 60_000))
  // Counted after the absence, which cleared the kept groups: showing the tab must then add
  // exactly one request.
  const lines = askedAll('GET /bas/getAllLine').length
  await screen.show('2')
  await screen.show('1')
  expect(askedAll('GET /bas/getAllLine')).toHaveLength(lines + 1)
  screen.filter!.form.lineName = '东山'
  await screen.filter!.search()
  await screen.show('2')
  // The reset starts a search of its own and is not awaited, so the change of tab follows while
  // that may still run.
  screen.filter!.reset()
  await screen.show('1')
  expect(screen.rows.length).toBe(2)
  await screen.show('2')
  await screen.open(screen.rows[0])
  // From the tab of all lines no deptId is passed on; an undefined major does not matter to
  // toEqual.
  expect(shownScreen()!.params.scope).toEqual({ startDateStr: '2025-11-01', endDateStr: '2025-11-20' })
})

test('towers are found by number or by range, and one that was not patrolled shows all its records', async () => {
  const tower = (n: number, status = 1) => ({ id: `l-qd-0${n}`, towerNo: `0${n}`, ordernum: n, status })
  // Tower 10 comes twice under one id. The first entry counts, so it stays patrolled and is listed
  // once.
  answer('GET /bas/getTowerOpDetailList', () => [tower(10), tower(10, 0), tower(21, 0), tower(30)])
  const scope = { startDateStr: '2025-11-01', endDateStr: '2025-11-20' }
  const screen = await opened(() => queryTowerOpTowersCtrl({ line: { id: 'l-qd' }, scope }))
  const found = (text: string) => ((screen.text = text), screen.rows.map(row => row.ordernum))
  // Only the first two numbers make the range, so 30 is ignored and towers 10 to 21 are found.
  expect(found('10 21 30')).toEqual([10, 21])
  // two spaces, and the wide one of some keyboards
  expect(found('10  21')).toEqual([10, 21])
  expect(found('10　21')).toEqual([10, 21])
  // A single number is sought in towerNo: "010" and "021" contain 1, "030" does not.
  expect(found('1')).toEqual([10, 21])
  expect(found('')).toEqual([10, 21, 30])
  // Row 0 was patrolled and is asked for with whole days; row 1 was not, and its request must
  // carry no dates at all.
  for (const [at, days] of [{ startDateStr: '2025-11-01 00:00:00', endDateStr: '2025-11-20 23:59:59' }, {}].entries()) {
    await settled(screen.open(screen.rows[at]))
    expect(asked('GET /bas/getTowerOpDetail')).toEqual({ opobjid: screen.rows[at].id, ...days })
    await settled(feedback.popups[0].done({ opid: 'op', opobjid: 't', opobjname: '塔', major: at + 1 }))
    expect(shownScreen()!.params).toMatchObject({
      type: '2',
      qianDaoTowerParams: { opId: 'op', fromOthers: at ? '1' : undefined },
    })
  }
})

test('days that were chosen until today end a day later tomorrow', async () => {
  const open = () => openScreen(() => keptDays('opjilu')).ctrl
  // Not awaited, as the choice ends only when the popup is answered on the next line.
  void open().pick('from')
  await settled(feedback.popups.at(-1)!.done('2025-11-10'))
  // Only the start was picked; the end, left at today, has to move with the date when the days are
  // opened anew.
  vi.setSystemTime(new Date(2025, 10, 21, 10))
  expect(open()).toMatchObject({ from: '2025-11-10', to: '2025-11-21' })
})

const records = 'GET /xunshi/getOlvuJobOpList'
test('a lineman sees his own records, whatever was kept and after a reset too', async () => {
  signIn('liwei')
  // Kept conditions that name another person and team must give way to the lineman's own.
  context.queryParams_xunshiop = { opuserid: 'u-zhaolei', deptId: 'o-2' }
  const { filter } = await opened(olvuJobOpCompletedCtrl)
  await choose(filter!, 'opuserid')
  expect(toasts()).toEqual(['您只能查询自己的巡视记录'])
  filter!.reset()
  filter!.form.towerNoEnd = ' 57'
  await filter!.search()
  const own = { opuserid: 'u-liwei', deptId: 'o-1' }
  // The three requests come from the opening, the reset and the search. A number given only as the
  // end is trimmed and sent as towerNo.
  expect(
    askedAll(records).map(({ params: { opuserid, deptId, towerNo, towerNoEnd } }) => {
      return { opuserid, deptId, towerNo, towerNoEnd }
    }),
  ).toEqual([own, own, { ...own, towerNo: '57' }])
})

test.each([
  ['deptId', 'GET /bas/getDataForCommon', '查询失败'],
  ['lineIdSelected', 'GET /user/getDictByType', '电压等级加载失败'],
])(
  'what the records can be narrowed by (%s) is not taken for none where the server refuses it',
  async (key, path, told) => {
    signIn('liuyang')
    const { filter } = await opened(olvuJobOpCompletedCtrl)
    answer(path, () => ({ status: '9', flag: '查询失败' }))
    // The tap may reject; what matters is that a message appears and no empty sheet.
    await settled(tapField(filter!.conditions, filter!.form, key).catch(() => {}))
    expect([sheet(), toasts()]).toEqual([undefined, [told]])
  },
)

test("a manager goes from a team to its people and from a level to its lines; a colleague's record is not his to end", async () => {
  signIn('liuyang')
  const screen = await opened(olvuJobOpCompletedCtrl)
  // One tap on the field leads through two sheets, first the team and then its people.
  await choose(screen.filter!, 'deptId', '输电运维二班', '赵磊')
  screen.filter!.form.lineText = '东'
  await choose(screen.filter!, 'lineIdSelected', '110kV', '110kV东山线')
  await screen.filter!.search()
  expect(screen.filter!.summary()).toBe('输电运维二班 · 赵磊 · 110kV东山线')
  expect(asked(records)).toMatchObject({ deptId: 'o-2', opuserid: 'u-zhaolei', lineId: 'l-ds' })
  // Once a line is chosen, its voltage level is no longer sent.
  expect(asked(records)).not.toHaveProperty('voltageGrade')
  await screen.open(screen.rows[0])
  expect(shownScreen()!.params.qianDaoTowerParams).toMatchObject({
    opId: screen.rows[0].opid,
    richang_type: '1',
    ismyflag: '0',
  })
  // Dropping the team must clear the person too, who was chosen from it.
  await choose(screen.filter!, 'deptId', '全部')
  expect(screen.filter!.form.opuserid).toBe('')
})

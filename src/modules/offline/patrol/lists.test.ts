/*
 * Tests the controllers of the offline patrol lists against the phone's local database: the tasks
 * of today, the towers around, and the history of visits. A test stores tasks, towers and visits,
 * opens a controller, and checks its rows or what it hands to the next screen. `opened` waits for
 * the first load, so a test that delays the first place has to open its screen by itself. The
 * position comes from `client.fix` or `phone.fix`, which tests replace to make it late or let it
 * fail.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { account } from '@/core/context'
import { qavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { centerOffLine } from '@/core/offlineMode'
import { resumes } from '@/core/screens'
import { dangerRecords } from '@/domain/local/dangers'
import { dayTasks, planTowers } from '@/domain/local/plans'
import { towers } from '@/domain/local/towers'
import { checkIn, storeCheckOut, clipFile, type LocalVisit } from '@/domain/local/visits'
import { phone } from '@/plugins/phone'
import {
  client,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { configure, here, north, until } from '../../../../test/offlineVisits'
import { qianDaoTaskList_offlineCtrl } from './qianDaoTaskList_offline'
import { riChangXunShi_offlineCtrl } from './riChangXunShi_offline'
import { tapButton } from '../../../../test/lists'
import { lishijilu_offlineCtrl, xunshiList_offlineCtrl } from './xunshiList_offline'

beforeEach(() => {
  signIn('liwei')
  centerOffLine()
})
const at = { latitude: 36.66, lontitude: 117.05 }
/**
 * Only the latitude moves, so the distance from `here` is the given number of metres due north.
 */
const away = (metres: number) => ({ ...here, latitude_gps: north(metres).toFixed(7) })
/**
 * Leaves the visit under way, with its check-in photo as the only file. It is finished when its
 * result is passed to `storeCheckOut`.
 */
const visit = (opobjid: string, more: Partial<LocalVisit> = {}) =>
  checkIn({ opobjid, major: '1', op_type: '0', ...more }, at, [{ filepath: '/in.jpg', fileremarkname: '签到' }])
async function opened<T extends { list: { loaded: boolean } }>(controller: () => T) {
  const { ctrl } = openScreen(controller)
  await until(() => ctrl.list.loaded)
  return ctrl
}
/** The phone looks for its place until the function that this returns is called. */
function lookForPlace() {
  const { fix } = client
  let found = () => {}
  // The executor runs at once, so `found` is the real resolver before anyone can call it. It
  // resolves with the fix that was there before.
  client.fix = new Promise(resolve => (found = () => resolve(fix as never))) as never
  return () => found()
}
const handed = () => shownScreen()?.params.qianDaoTowerParams

describe("today's tasks", () => {
  // `more` is spread last, so it can replace any default, even the latitude that `away` gives.
  const task = (id: string, workType: string, workContent: string, metres: number, more = {}) => ({
    id: `task-${id}`,
    tower_id: id,
    tower_name: `塔${id}`,
    line_id: 'l1',
    line_name: '一线',
    workType,
    workContent,
    user_id: 'u-liwei',
    optime: getNowFormatDate(),
    ...away(metres),
    ...more,
  })
  beforeEach(async () => {
    await download.baseData()
    // The tasks `old`, `plan` and `hers` must stay out of the list: the first by its date, the
    // second by its `plan_type`, the third by its user. Task `e` has no latitude and so no known
    // distance.
    await qavdb.transaction([
      dayTasks.insert([
        task('e', '1', '1', 0, { latitude_gps: '' }),
        task('a', '-1', '2', 900),
        task('b', '4', '1', 99, { line_id: 'l2', line_name: '二线', type: '2' }),
        task('c', '4', '2', 30_000),
        task('old', '1', '1', 0, { optime: '2020-01-01 08:00:00' }),
        task('plan', '1', '1', 0, { plan_type: '1' }),
        task('hers', '1', '1', 0, { user_id: 'u-wangfang' }),
      ]),
      dangerRecords.insert([
        { id: 'd1', recordTower: 'a', account: account() },
        { id: 'd2', recordTower: 'b', account: account('u-wangfang') },
        { id: 'd3', recordTower: 'b', account: account(), danger_sources: '1' },
      ]),
    ])
    // One finished visit and one under way for the same task, which therefore gives two rows.
    await storeCheckOut(await visit('a', { day_task_id: 'task-a' }), at)
    await visit('a', { day_task_id: 'task-a' })
  })
  async function choose(ctrl: ReturnType<typeof qianDaoTaskList_offlineCtrl>, menu: number, ...taps: string[]) {
    // Not awaited, because the menu settles only after the taps that follow.
    void ctrl.menus()[menu].open()
    for (const tap of taps) await tapSheet(tap)
    return ctrl.lists.value.map(row => row.id).join('')
  }

  // Tower b lies at 99 m and a at 900 m; c at 30 km and e without a latitude share the last class
  // of distance. Both dangers of b count, although one was recorded by another user.
  test('nearest first, once for each visit, with kind and all that was found there', async () => {
    const { lists } = await opened(qianDaoTaskList_offlineCtrl)
    expect(
      lists.value.map(({ id, xunshiTypeStrs: kind, opstatus, distance, dangers }) => {
        // Rows without dangers give undefined here, which `toEqual` treats like a missing key.
        return { id, kind, opstatus, distance, dangers: dangers?.length }
      }),
    ).toEqual([
      { id: 'b', kind: '特殊', opstatus: '-1', distance: '100米以内', dangers: 2 },
      { id: 'a', kind: '日常', opstatus: '2', distance: '1公里以内', dangers: 1 },
      { id: 'a', kind: '日常', opstatus: '1', distance: '1公里以内', dangers: 1 },
      { id: 'c', kind: '监察', opstatus: '-1', distance: '20公里以外' },
      { id: 'e', kind: '周期', opstatus: '-1', distance: '20公里以外' },
    ])
  })

  // The number in a label counts the rows of that kind, while the filter tests the columns of the
  // task. So 监察(1) lets through c and also both rows of a, as all three have `workContent` 2. In
  // the same way 本体巡视 finds b and e by `workContent` 1.
  test.each<[number, string[], string]>([
    [0, ['日常(2)'], 'aa'],
    [0, ['监察(1)'], 'aac'],
    [0, ['周期(1)', '特殊巡视'], 'bc'],
    [0, ['特殊(1)', '本体巡视'], 'be'],
    [1, ['未巡视(3)'], 'bce'],
    [2, ['一线(4)', '塔a'], 'aa'],
  ])('menu %i filters by %j', async (menu, taps, ids) => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    expect(await choose(ctrl, menu, ...taps)).toBe(ids)
    expect(await choose(ctrl, menu, '全部')).toBe('baace')
  })

  test('a load shows all again, and rows that a search has left out come back without it', async () => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    await choose(ctrl, 1, '巡视中(1)')
    ctrl.view.placeholder = '塔a'
    // A load that the user calls for lifts the filter, so both rows of a are shown and not just
    // the one under way.
    await ctrl.list.refresh()
    expect(ctrl.lists.value).toHaveLength(2)
    ctrl.view.placeholder = ''
    // The rows were read with 塔a, which the empty text does not include, so `inspection` reads all
    // five again. It then applies the status filter that is still kept in the context, and one row
    // is left.
    await ctrl.inspection()
    expect({ rows: ctrl.list.rows.length, shown: ctrl.lists.value.length }).toEqual({ rows: 5, shown: 1 })
    // A space counts as no text, so nothing is read again and the name test lets every row
    // through.
    ctrl.view.placeholder = ' '
    await ctrl.inspection()
    expect(ctrl.lists.value).toHaveLength(1)
  })

  test('a filter that is chosen during a slow load holds when the load is done', async () => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    const found = lookForPlace()
    // Calls the list's own `renew`, which starts with `keepsFilter` false. Only the choice made
    // during the load can save the filter.
    const loading = ctrl.list.renew()
    await choose(ctrl, 1, '巡视中(1)')
    found()
    await loading
    expect(ctrl.lists.value).toHaveLength(1)
  })

  test('who comes back from a tower sees its visit at once, while the phone still looks for his place', async () => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    await visit('b', { day_task_id: 'task-b' })
    // This place never arrives, so the new status and the distance of b can only come from a load
    // that uses the last known place.
    client.fix = new Promise(() => {}) as never
    resumes.tell(700_000)
    await until(() => ctrl.lists.value[0].opstatus === '1')
    expect(ctrl.lists.value[0]).toMatchObject({ id: 'b', distance: '100米以内' })
  })

  test('who asks for all towers while the phone still looks for his place gets them', async () => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    const all = ctrl.lists.value.length
    await choose(ctrl, 1, '巡视中(1)')
    const found = lookForPlace()
    resumes.tell(700_000)
    await until(() => !ctrl.list.loading)
    // The renewal after the resume keeps the filter, but this load is the user's own and has to
    // lift it, even though both wait for the same place.
    const refreshing = ctrl.list.refresh()
    found()
    await refreshing
    await until(() => !ctrl.list.loading)
    expect(ctrl.lists.value).toHaveLength(all)
  })

  test('who takes the phone out under trees finds his filter and his open visit, and no alert', async () => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    await choose(ctrl, 1, '巡视中(1)')
    resumes.tell(700_000)
    await until(() => !ctrl.list.loading)
    expect(ctrl.lists.value).toHaveLength(1)
    phone.fix = () => Promise.reject(new Error('定位超时'))
    // A renewal that comes by itself asks for the place quietly, so its failure raises no
    // question. The refresh at the end is the user's, and there the same failure is shown.
    await settled(resumes.tell(700_000))
    await until(() => !ctrl.list.loading)
    // as seen from where he was
    expect(ctrl.lists.value).toMatchObject([{ id: 'a', distance: '1公里以内' }])
    expect(question()).toBeUndefined()
    ctrl.open(ctrl.lists.value[0])
    expect(handed()).toMatchObject({ id: 'a', opid: expect.any(String) })
    await settled(ctrl.list.refresh())
    expect(question()?.text).toBe('定位超时')
  })

  test('a row goes to its visit and to the report; one of type 2 is reported without a tower', async () => {
    const ctrl = await opened(qianDaoTaskList_offlineCtrl)
    // The rows are b, the finished visit of a, and the visit of a that is under way; the second is
    // skipped.
    const [channel, , begun] = ctrl.lists.value
    ctrl.open(begun)
    expect(handed()).toMatchObject({ id: 'a', workIdForDay: 'task-a', opType: 1, opid: expect.any(String) })
    await ctrl.gotoDefectsReport(begun)
    expect(shownScreen()?.params.item).toMatchObject({ id: 'a', line_id: 'l1' })
    await ctrl.gotoDefectsReport(channel)
    expect(shownScreen()?.params.item).toEqual({})

    // The `sspflag` of the stored visit decides the screen: with `tdfile` the row opens the
    // channel's check-in and not the tower's.
    await visit('b', { day_task_id: 'task-b', sspflag: 'tdfile' })
    await ctrl.list.refresh()
    ctrl.open(ctrl.lists.value[0])
    expect(shownScreen()?.name).toBe('qianDao_tdkh_offline')
  })
})

describe('the towers around', () => {
  const tower = (id: string, place: object) => ({ id, tower_name: `塔${id}`, ...place })
  // Tower b is stored twice and must still be listed once. `far` is out of range, and `lost` has
  // no coordinates.
  beforeEach(() =>
    qavdb.transaction([
      towers.insert([
        tower('a', away(400)),
        tower('b', away(9)),
        tower('b', away(9)),
        tower('far', away(50_000)),
        tower('lost', {}),
      ]),
    ]),
  )
  // With `zx` the screen is for spot visits, without it for ordinary ones; each shows only the
  // visits of its own sort.
  const daily = (item?: string) => opened(() => riChangXunShi_offlineCtrl({ item }))

  test('who comes back while the phone still looks for its first place is not told that no tower is near', async () => {
    const found = lookForPlace()
    const screen = openScreen(() => riChangXunShi_offlineCtrl({}))
    screen.show()
    // Gives pending work many turns to finish, so that a list which loads too early, without a
    // place, would be caught.
    for (let turn = 0; turn < 20; turn++) await settled()
    expect(screen.ctrl.list.loaded).toBe(false)
    found()
    await until(() => screen.ctrl.list.loaded)
    expect(screen.ctrl.list.rows.map(({ id }) => id)).toEqual(['b', 'a'])
  })

  test('a visit that is under way is found again, however old and far; of finished ones only those of today', async () => {
    const intime = '2020-01-01 08:00:00'
    await configure({ xunshi_show_pic: '1' })
    // Finished in 2020, so a shows no status from it; b is finished today and shows 2; `far` is
    // listed despite its 50 km because its visit is open.
    await storeCheckOut(await visit('a', { intime }), at)
    await storeCheckOut(await visit('b'), at)
    await visit('far', { intime })
    await qavdb.transaction([planTowers.insert({ id: 'row', day_task_id: 'plan', tower_id: 'a', user_id: 'u-liwei' })])
    // While the plan still has its row for the tower, this open visit is left to the plan and a
    // shows no status here.
    await visit('a', { day_task_id: 'plan', op_type: '1' })
    const shown = async (item?: string) =>
      (await daily(item)).list.rows.map(({ id, opstatus, xunjianPics }) => ({
        id,
        opstatus,
        photos: xunjianPics.length,
      }))
    expect(await shown()).toEqual([
      { id: 'b', opstatus: '2', photos: 1 },
      { id: 'a', photos: 0 },
      { id: 'far', opstatus: '1', photos: 1 },
    ])
    expect((await shown('zx')).map(row => row.opstatus)).toEqual([undefined, undefined])
    await configure({ xunshi_show_pic: '0' })
    expect((await shown())[0]).toEqual({ id: 'b', opstatus: '2', photos: 0 })
    // nothing else leads to the visit of a plan that has been cleared
    await qavdb.transaction([planTowers.remove({})])
    expect((await shown())[1]).toEqual({ id: 'a', opstatus: '1', photos: 0 })
  })

  test('without a position there is the way back to the visit that is under way', async () => {
    // Without a position no tower can be called near, so the open visit is the only row, with an
    // unknown distance.
    await visit('far')
    phone.fix = () => Promise.reject(new Error('定位超时'))
    const { list } = await daily()
    expect(list.rows).toMatchObject([{ id: 'far', opstatus: '1', distance: '未知' }])
  })

  test('a tower takes a second spot visit on the same day, and the first is read in the records', async () => {
    const spot = { major: '2', sspflag: '1' }
    await storeCheckOut(await visit('b', spot), at)
    const ctrl = await daily('zx')
    ctrl.open(ctrl.list.rows[0])
    // The finished spot visit is not handed on, so the screen starts a new one. Once a second is
    // open, its `opid` is handed over instead.
    expect(handed()).toMatchObject({ id: 'b', opid: undefined })
    const { opid } = await visit('b', spot)
    await ctrl.list.refresh()
    ctrl.open(ctrl.list.rows[0])
    expect(handed()).toMatchObject({ id: 'b', opid })
    const records = await opened(() => xunshiList_offlineCtrl({}))
    expect(records.rows.map(({ kind }) => kind)).toEqual(['随手拍', '随手拍'])
  })

  test('a tower that is searched for can be checked in at from anywhere, unless it has no coordinates', async () => {
    const ctrl = await daily('zx')
    ctrl.open(ctrl.list.rows[0])
    expect(handed()).toMatchObject({ id: 'b', richang_type: 2, opType: 0 })
    // Without this value the check-in uses the distance that the company has configured.
    expect(handed().qiandaodistance).toBeUndefined()
    ctrl.view.text = '塔'
    void ctrl.search()
    await until(sheet)
    expect(sheet()).toEqual(['塔b(10米内)', '塔a(500米内)', '塔far(20公里外)', '塔lost(20公里外)'])
    // `lost` is listed in the same class as `far`, but choosing it only brings a message, and the
    // screen of b stays on top.
    await tapSheet('塔lost(20公里外)')
    expect({ toasts: toasts(), opened: handed().id }).toEqual({ toasts: ['所选杆塔距离太远,不可签到'], opened: 'b' })
    void ctrl.search()
    await until(sheet)
    await tapSheet('塔far(20公里外)')
    await until(() => handed().id === 'far')
    // Replaces the configured distance with one larger than any on earth, so the check-in is
    // possible from anywhere.
    expect(handed().qiandaodistance).toBe(100_000_000_000)
  })
})

test("the history counts the user's own visits by day, and a day shows its photos without clips", async () => {
  await download.towerGroups()
  const files = [{ filepath: '/in.jpg', fileremarkname: '签到' }, { filepath: '/1.jpg' }]
  const clip = clipFile({ fullPath: '/v.mp4', name: 'v.mp4' })
  for (const hour of ['08', '09', '10']) await visit('a', { intime: `2024-05-11 ${hour}:00:00` })
  // Of these files the clip must not appear among the photos. `/1.jpg` has no remark and so gets
  // type 2, between the check-in photo with 1 and the check-out photo with 3.
  const last = await checkIn({ opobjid: 'l-qd-005', intime: '2024-05-12 08:00:00' }, at, [...files, clip])
  await storeCheckOut(last, at, { photo: '/out.jpg' })
  // Another user's visit on the same day, which must not raise the count of 2024-05-12 above 1.
  await visit('a', { intime: '2024-05-12 09:00:00', account: account('u-wangfang') })

  const days = await opened(lishijilu_offlineCtrl)
  expect(days.rows).toEqual([
    { intime: '2024-05-12', nums: 1 },
    { intime: '2024-05-11', nums: 3 },
  ])
  await days.open(days.rows[0])
  await settled()
  const { rows } = await opened(() => xunshiList_offlineCtrl(shownScreen()!.params))
  expect(rows).toMatchObject([{ ttshCount: 1, xunjianPics: [{ picType: 1 }, { picType: 2 }, { picType: 3 }] }])
  // Without a day the list holds all of the user's own visits: three of the first day and one of
  // the second.
  const all = await opened(() => xunshiList_offlineCtrl({}))
  expect(all.rows).toHaveLength(4)
  await tapButton(all.buttons(), '去上传')
  expect(shownScreen()?.name).toBe('offLine')
})

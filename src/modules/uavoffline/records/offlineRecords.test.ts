import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { context } from '@/core/context'
import { qavdb, uavdb } from '@/core/database'
import { saveSetting } from '@/core/locals'
import type { RecordList } from '@/domain/flight/recordList'
import RecordsPage from '@/domain/flight/RecordsPage.vue'
import { flights, partOrders } from '@/domain/local/flights'
import { dayTasks, planTowers } from '@/domain/local/plans'
import { towerChecks } from '@/domain/local/towerChecks'
import { recordsWaiting } from '@/domain/local/waiting'
import { no } from '../../../../demo/answers'
import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import { answers, cloudAnswers, towerChecks as checksSent } from '../../../../demo/flights/records'
import {
  answer,
  asked,
  client,
  localFile,
  opened,
  question,
  settled,
  signIn,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import type { Flown } from '../../../../test/flightRows'
import { flightsLeft, handed, putFlights, reply, throughFlight } from '../../../../test/flights'
import { updateTowerStatus } from '@/domain/flight/planProgress'
import { offlineRecordsCtrl } from './offlineRecords'

/** A plan of two towers, both flown; another pilot of this phone has a copy of his own. */
async function open(province: boolean, ...more: Flown[]) {
  signIn(province ? 'gaolin' : 'chenfei')
  if (province) context.provincial = '1'
  const opuserid = context.user.id
  const ofPlan = { opuserid, spare_tab1: '1', dayTaskId: 'plan', patrol_type_name: '精细化巡视' }
  const flown = [{ id: 'a', dayTaskTowerId: 'p1' }, { id: 'b', tower: 2, dayTaskTowerId: 'p2' }, ...more]
  await putFlights(...flown.map(one => ({ ...ofPlan, ...one })))
  const copyOf = (user_id: string) => [
    dayTasks.insert({ id: 'plan', user_id, plan_tower_num: 2, c_tower_num: 2, status: '2' }),
    planTowers.insert(
      [1, 2].map(at => ({ id: `p${at}`, user_id, day_task_id: 'plan', tower_id: `l-qd-00${at}`, status: '2' })),
    ),
  ]
  await qavdb.transaction([...copyOf('another'), ...copyOf(opuserid)])
  const screen = await opened(() => offlineRecordsCtrl({ province }))
  return screen
}
const copies = async () => (await dayTasks.all()).map(({ user_id, c_tower_num }) => [user_id, c_tower_num])
async function tap({ list }: RecordList, label: string, ids: string[], ...questions: string[]) {
  for (const row of list.rows) if (ids.includes(row.id)) list.ticks!.tap(row)
  const button = list.tickActions().find(one => one.label === label)!
  void button.tap()
  await reply(...questions)
}

test.each([
  [false, ['begun', 'a', 'b']],
  [true, ['a', 'b']],
])('province %s lists %o', async (province, ids) => {
  const screen = await open(province, { id: 'begun', opstatus: '1' }, { id: 'online', spare_tab1: undefined })
  expect(screen.list.rows.map(row => row.id)).toEqual(ids)
  expect(screen.waiting.value[0].count).toBe(3)
})

test('nothing is sent without a network', async () => {
  const screen = await open(false)
  context.internetStatus = false
  await tap(screen, '数据上传', ['a'])
  expect(question()?.text).toBe('网络连接已经断开,无法上传!')
})

test("the city's files stay; a refused part order is told beside the flights' success, and goes later by itself", async () => {
  const screen = await open(false)
  const order = { tower_id: 'l-qd-001', tower_sort_list: '2,1' }
  const behind = { ...order, tower_id: 'l-qd-002', user_id: 'u-chenfei' }
  await uavdb.transaction([
    partOrders.insert([...['u-chenfei', 'u-liwei'].map(user_id => ({ ...order, user_id })), behind]),
  ])
  const key = 'POST /towerParts/uploadLXTowerParts'
  answer(key, (params, ...rest) => (params.towerId === order.tower_id ? no('', '0') : answers[key](params, ...rest)))
  await tap(screen, '数据上传', ['a', 'b'], '确定')
  expect(asked('POST /offLineTaskDay/uavOfflineUploadImages')).toMatchObject({ patrolTypeName: '精细化巡视' })
  expect(question()?.text).toBe('数据上传成功！')
  expect(toasts()).toEqual(['部件顺序未上传，已保留在手机中'])
  await reply('确定')
  expect(await flightsLeft()).toEqual([])
  expect(client.files.size).toBe(12)
  expect(await partOrders.all({ tower_id: behind.tower_id })).toEqual([])

  answer(key)
  await tap(screen, '数据上传', [], '确定')
  expect(question()?.text).toBe('数据上传成功！')
  expect(await partOrders.all()).toEqual([{ ...order, user_id: 'u-liwei' }])
})

test('who also ticks a flight that waits for a fresh battery reads what that costs', async () => {
  const screen = await open(false, { id: 'begun', tower: 3, opstatus: '1' })
  await tap(screen, '数据上传', ['begun'])
  expect(question()?.emphasis).toContain('只能重新飞行')
  await reply('取消')
  await tap(screen, '数据上传', ['begun', 'a'])
  expect(question()?.emphasis).toBeUndefined()
})

test('towers whose flights go up before their list was opened are done all the same', async () => {
  const screen = await open(false)
  const mine = { user_id: 'u-chenfei' }
  await qavdb.transaction([
    planTowers.update(mine, { status: '0' }),
    dayTasks.update(mine, { c_tower_num: 0, status: '1' }),
  ])
  await tap(screen, '数据上传', ['a', 'b'], '确定')
  expect(await flightsLeft()).toEqual([])
  expect((await planTowers.all(mine)).map(({ status }) => status)).toEqual(['2', '2'])
})

test('a pilot who has only checked a tower can send that', async () => {
  signIn('gaolin')
  context.provincial = '1'
  const at = { tower_id: 'l-qd-001', now_longitude_gps: '117', now_latitude_gps: '36' }
  await qavdb.transaction([towerChecks.insert({ id: 'check', check_user: 'u-gaolin', ...at })])
  const screen = await opened(() => offlineRecordsCtrl({ province: true }))
  const page = document.createElement('div')
  const app = createApp(RecordsPage, { screen })
  app.mount(page)
  const button = () =>
    [...page.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === '数据上传')
  await vi.waitFor(() => button()!.click())
  await reply('确定')
  expect(question()?.text).toBe('数据上传成功！')
  expect(await towerChecks.count()).toBe(0)
  await reply('确定')
  expect(button()).toBeUndefined()
  app.unmount()
})

test("a province's plan leaves the phone with its last record, and each check as it is accepted", async () => {
  const screen = await open(true)
  const at = { check_user: 'u-gaolin', tower_id: 'l-qd-001', now_longitude_gps: '117', now_latitude_gps: '36' }
  const checks = [
    { id: 'gone', pic_url: 'file:///gone.jpg' },
    { id: 'with', pic_url: localFile('check.jpg') },
  ]
  await qavdb.transaction([towerChecks.insert(checks.map(check => ({ ...at, ...check })))])
  const key = 'POST /base/app/saveCheckTowerData'
  answer(key, () => no(''))
  await tap(screen, '数据上传', ['a'], '确定')
  expect(question()?.text).toBe('数据上传成功！')
  expect(toasts()).toEqual(['上传校验记录异常 '])
  await reply('确定')
  expect(await towerChecks.count()).toBe(1)
  // the flight and the check
  expect(await recordsWaiting()).toMatchObject({ uavProvincialRecord_offline: 2 })
  expect(await dayTasks.count()).toBe(2)

  answer(key, cloudAnswers[key])
  await tap(screen, '数据上传', ['b'], '确定')
  expect(checksSent(client.world).map(({ id, picture, offLineFlag }) => [id, !!picture, offLineFlag])).toEqual([
    ['with', true, '1'],
    ['gone', false, '1'],
  ])
  expect(await copies()).toEqual([['another', 2]])
  expect(await planTowers.count()).toBe(2)
  expect(client.files.size).toBe(0)
})

test('a check that the cloud refuses a second time, as its tower is gone, can be deleted', async () => {
  const screen = await open(true)
  await qavdb.transaction([
    towerChecks.insert({ id: 'check', check_user: 'u-gaolin', tower_no: '001', pic_url: localFile('check.jpg') }),
  ])
  answer('POST /base/app/uploadCheckTowerImage', () => no('杆塔不存在'))
  await tap(screen, '数据上传', ['a'], '确定', '确定')
  expect(question()).toBeUndefined()
  await tap(screen, '数据上传', ['b'], '确定')
  expect(question()?.text).toBe('服务器再次拒绝了001的杆塔校验。可以保留它并联系管理员，或从手机中删除。\n杆塔不存在')
  await reply('删除校验', '删除校验')
  expect([await towerChecks.count(), client.files.has('file:///data/check.jpg')]).toEqual([0, false])
})

test('a begun flight is listed once its plan has been cleared from the phone, and can be deleted', async () => {
  const screen = await open(true, { id: 'begun', opstatus: '1' })
  expect(screen.list.rows.map(({ id }) => id)).toEqual(['a', 'b'])
  await qavdb.transaction([dayTasks.remove({ user_id: context.user.id }), planTowers.remove({})])
  await screen.list.restart()
  expect(screen.list.rows.map(({ id }) => id)).toEqual(['begun', 'a', 'b'])
  screen.list.ticks!.tapAll()
  expect(screen.list.ticks!.chosen.map(({ id }) => id)).toEqual(['a', 'b'])
  void screen.list.actions(screen.list.rows[0])[0].tap()
  await reply('确认')
  expect(await flightsLeft()).toEqual(['a', 'b'])
})

test('a deleted record opens its tower again, whatever else is ticked', async () => {
  const { list } = await open(true)
  list.ticks!.tap(list.rows[1])
  await settled(list.actions(list.rows[0])[0].tap())
  await tapQuestion('确认')
  expect(await flightsLeft()).toEqual(['b'])
  expect((await planTowers.all({ id: 'p1' })).map(one => one.status)).toEqual(['2', '0'])
  expect(await copies()).toEqual([
    ['another', 2],
    [context.user.id, 1],
  ])
})

test.each([
  ['without', '1'],
  ['with', ''],
])('a flight begun %s signal is open again when the record of its end is deleted', async (_signal, spare_tab1) => {
  const { list } = await open(true, { id: 'continued', dayTaskTowerId: 'p1' })
  await uavdb.transaction([flights.update({ id: 'a' }, { spare_tab1 })])
  void list.actions(list.rows.find(({ id }) => id === 'continued')!)[0].tap()
  await reply('确认')
  await updateTowerStatus('plan')
  const mine = await planTowers.all({ user_id: context.user.id })
  expect(mine.map(({ status }) => status)).toEqual(['1', '2'])
})

test("a deleted record leaves a colleague's flight of the same tower finished", async () => {
  const ofTower = { dayTaskTowerId: 'p1' }
  const { list } = await open(true, { id: 'theirs', opuserid: 'another', ...ofTower }, { id: 'again', ...ofTower })
  void list.actions(list.rows.find(({ id }) => id === 'again')!)[0].tap()
  await reply('确认')
  expect(await flightsLeft()).not.toContain('again')
  expect(await flights.one({ id: 'theirs' })).toMatchObject({ opstatus: '2' })
})

test('with signal, the tower of a deleted record is open on the server too', async () => {
  const reported = dayPlan(client.world, 'dp-10')!.towers[0]
  reported.done = true
  const { list } = await open(true, { id: 'reported', dayTaskId: 'dp-10', dayTaskTowerId: reported.id })
  void list.actions(list.rows.find(({ id }) => id === 'reported')!)[0].tap()
  await reply('确认')
  expect(reported.done).toBe(false)
})

test('a deleted record leaves the other circuit alone where that was flown by hand', async () => {
  const { list } = await open(true)
  await qavdb.transaction([
    planTowers.update({ id: 'p1' }, { ttsh_flag: '1', ttsh_ids: 'l-qd-002' }),
    planTowers.update({ id: 'p2' }, { ttsh_flag: '1', ttsh_ids: 'l-qd-001' }),
  ])
  await settled(list.actions(list.rows[0])[0].tap())
  await tapQuestion('确认')
  const mine = await planTowers.all({ user_id: context.user.id })
  expect(mine.map(({ status }) => status)).toEqual(['0', '2'])
})

test('a flight whose photos are still on the drone stays on the phone', async () => {
  const screen = await open(false, { id: 'c', tower: 3, onDrone: 1 })
  await tap(screen, '数据上传', ['a', 'c'], '确定', '是')
  expect(await flightsLeft()).toEqual(['b', 'c'])
})

test('all ticked records are fetched again, also one whose plan is gone', async () => {
  const screen = await open(false, { id: 'c', tower: 3, dayTaskTowerId: 'gone', onDrone: 1 })
  saveSetting('machineParams_uav', { config: { speed: 5 } })
  await throughFlight(() => tap(screen, '继续下载', ['a', 'c'], '确定'))
  expect(handed('23')).toMatchObject({
    type: 2,
    config: { speed: 5, offlineFlag: 1 },
    ops: [
      { opid: 'a', id: 'p1', status: '2', ttshFlag: '0' },
      { opid: 'c', towerId: 'l-qd-003' },
    ],
  })
})

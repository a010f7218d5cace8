/*
 * Tests the downloads of the data centre, from the tap on a section to the rows in the phone's
 * databases. `answer` sets what the simulated server replies to a request, and the state of the
 * section, the question on the screen and the stored data show the result. The tests cover refused
 * and misshapen replies, a change of user, and work on the phone that a download must spare.
 */
import { beforeEach, expect, test } from 'vitest'
import { account, context } from '@/core/context'
import { qavdb, uavdb } from '@/core/database'
import { setting } from '@/core/locals'
import { companyConfig, localDict, unitParts } from '@/domain/baseData/baseData'
import { downloadRiskLibrary } from '../downloads/riskLibrary'
import { clearanceRules } from '@/domain/baseData/baseTables'
import { faultFiles, faultOrders, faultRegister } from '@/domain/local/faults'
import { groupsOf } from '@/domain/local/towerGroups'
import { unwatched } from '@/kit/download/download'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  openScreen,
  question,
  settled,
  signIn,
  silence,
  tapQuestion,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { offLineCtrl } from './offLine'

beforeEach(async () => {
  signIn('liwei')
  await Promise.all([qavdb.ready(), uavdb.ready()])
})
/**
 * Opens the screen anew at each call, so the section starts as 'ready'. A test that compares
 * states before and after a tap has to keep the section it got.
 */
const sectionCalled = (title: string) => openScreen(offLineCtrl).ctrl.downloads.find(one => one.title === title)!

test('what is on the phone already says so from the start', async () => {
  const shown = async () => {
    const { downloads } = await opened(offLineCtrl)
    return downloads.map(one => one.button).join()
  }
  // One label per section, in the order of the screen: tower groups, base data, drone parameters,
  // fault orders, part library.
  expect(await shown()).toBe('下载,下载,下载,下载,下载')
  await Promise.all([download.towerGroups(), download.baseData(), download.faults()])
  // the risk library is part of the base data
  expect(await shown()).toBe('重新下载,下载,下载,重新下载,下载')
  await downloadRiskLibrary(unwatched())
  expect(await shown()).toBe('重新下载,重新下载,下载,重新下载,下载')
  // Fault orders are counted by account, so the fourth label falls back to 下载 for another user.
  // Tower groups and base data count for whoever is signed in.
  signIn('sunhao')
  expect(await shown()).toBe('重新下载,重新下载,下载,下载,下载')
})

test('the same-tower groups are replaced; a refusal leaves them, and can be tried again', async () => {
  const url = 'GET /offline/findTtshList'
  await download.towerGroups()
  expect(asked(url)).toEqual({ ownerId: 'u-liwei' })
  expect(await groupsOf('l-tq-247')).toEqual([['l-qd-005', 'l-tq-247']])
  const section = sectionCalled('同塔数据')
  // The list is well formed here: the status '0' alone makes it a refusal, and the stored group
  // stays.
  answer(url, () => ({ status: '0', t: { yList: [] } }))
  await section.tap()
  expect(section.state).toBe('ready')
  expect(question()?.title).toBe('下载失败')
  expect(await groupsOf('l-qd-005')).toHaveLength(1)
  // An empty list with a good status is a valid answer, also with the status as a number, and it
  // empties the table.
  answer(url, () => ({ status: 1, t: { yList: [] } }))
  await section.tap()
  expect({ state: section.state, groups: await groupsOf('l-qd-005') }).toEqual({ state: 'done', groups: [] })
})

test('base data fills both databases, and the next download renews what forms offer', async () => {
  await download.baseData()
  // The same `grades` function is called again after the second download. It has to give 3 entries
  // then, not the 4 it gave before.
  const grades = localDict('VOLTAGE_GRADE')
  expect(await grades()).toHaveLength(4)
  expect((await unitParts())[0].PART_NAME).toBe('塔全貌')
  expect(await clearanceRules.one({ voltage_grade: '220', kywlevel: '21' })).toMatchObject({
    protocol: '8',
    user_id: 'u-liwei',
    dept_id: 'o-1',
  })
  client.world.dictionaries.VOLTAGE_GRADE.pop()
  await download.baseData()
  expect({ grades: (await grades())!.length, units: (await unitParts()).length }).toEqual({ grades: 3, units: 6 })
})

test.each([
  ['no list at all', { list: [] }],
  ["a drone's list of another shape", { cList: [], ruleList: 'none' }],
])('base data with %s changes nothing', async (_case, t) => {
  // A good download comes first, so that the check at the end can find its company setting still
  // in place.
  await download.baseData()
  answer('GET /offline/findAllList', () => ({ status: '1', t }))
  await sectionCalled('基础数据').tap()
  expect(question()?.title).toBe('下载失败')
  expect(await companyConfig('patrol_app_in')).toBe('1')
})

test('base data from a server without a risk library is done, and the user is told what is missing', async () => {
  // Neither source of the risk library has anything. The section still ends as 'done', because the
  // base data itself was stored.
  answer('GET /danger/getDangerInfoBykeys', () => ({ t: [] }))
  answer('GET /danger/getFengXianShiBie', () => [])
  const section = sectionCalled('基础数据')
  await section.tap()
  expect({ state: section.state, told: question()?.text }).toEqual({
    state: 'done',
    told: '基础数据已下载，风险库未更新：服务器未返回风险库',
  })
})

test('an order that the server has as patrolled does not wait for an upload; a bare list changes nothing', async () => {
  const faultPatrolList = [
    { id: 'open', status: '0' },
    { id: 'done', status: 3 },
  ]
  // The first round stores the order `open`. The second sends the bare array in place of the
  // object around it: that is refused, and `open` is still there from the first round.
  for (const t of [{ faultPatrolList }, faultPatrolList]) {
    answer('GET /offline/findFaultList', () => ({ status: 1, t }))
    await sectionCalled('故障巡视单').tap()
    // Stored with status 3, `done` would count as submitted but not uploaded, and would block the
    // next download.
    expect((await faultOrders.all()).map(order => order.id)).toEqual(['open'])
  }
  expect(question()?.title).toBe('下载失败')
})

test('who downloads a fault order learns at once that he needs the towers of its line', async () => {
  await sectionCalled('故障巡视单').tap()
  await settled()
  expect(await tapQuestion('确定')).toMatch('220kV泉东线、500kV泰泉I线的杆塔尚未下载')
  await download.towers()
  await sectionCalled('故障巡视单').tap()
  // The section does not wait for its warning about towers, so a late one must get the time to
  // appear before its absence proves anything.
  await settled()
  expect(question()).toBeUndefined()
})

test("a province's drone parameters name the main server, and stay when the next download fails", async () => {
  context.provincial = '1'
  const first = sectionCalled('无人机参数')
  // Not awaited: the tap ends only after the question has been answered, which the next line does.
  void first.tap()
  expect(await tapQuestion('确定')).toBe('确认下载数据吗?')
  const stored = {
    type: 1,
    config: { height: 60, major: '1', updateTowerSide: `${context.serverUrl}/machine/updateTowerSide` },
  }
  expect(first.state).toBe('done')
  expect(setting('machineParams_uav')).toMatchObject(stored)
  // Two ways to fail: no reply at all, and a reply without parameters. Both must leave the stored
  // ones as they were.
  for (const reply of [silence, () => ({ t: {} })]) {
    answer('GET /autoflight/app/towerParts/getMachine', reply)
    const again = sectionCalled('无人机参数')
    // A section passes on what its work throws, and here only its state afterwards matters.
    void again.tap().catch(() => {})
    expect(await tapQuestion('确定')).toBe('确认重新下载数据吗?')
    await settled()
    expect(again.state).toBe('ready')
    expect(setting('machineParams_uav')).toMatchObject(stored)
  }
})

test("fault orders wait for the user's unsent work, and spare what others have done and he has begun", async () => {
  const url = 'GET /offline/findFaultList'
  const offer = (...ids: string[]) =>
    answer(url, () => ({
      status: '1',
      t: {
        faultRegisterList: ids.map(id => ({ id: `f-${id}` })),
        faultPatrolList: ids.map(id => ({ id, faultId: `f-${id}`, status: '1' })),
      },
    }))
  // Orders go by account and faults by user id, so both lists show what the signed-in user has.
  const mine = async () => [
    (await faultOrders.all({ account: account() }, { order: 'id' })).map(order => order.id),
    (await faultRegister.all({ user_id: context.user.id }, { order: 'id' })).map(fault => fault.id),
  ]
  offer('a')
  await download.faults()
  // The offer has none of these fields: they are stored as empty text.
  expect(await faultOrders.one()).toMatchObject({ sign_time: '', patrol_user: '', start_time: '' })
  await qavdb.transaction([faultOrders.update({ id: 'a' }, { status: '3' })])
  await sectionCalled('故障巡视单').tap()
  expect(question()?.text).toContain('1条故障巡视记录未上传')
  // The one request is that of the first download: the section refused before it asked the server.
  expect(askedAll(url)).toHaveLength(1)

  signIn('wangfang')
  offer('b', 'c', 'd')
  await download.faults()
  // A file for its fault marks an order as begun: that holds for b and c, but not for d.
  await qavdb.transaction([faultFiles.insert([{ fault_id: 'b' }, { fault_id: 'c' }])])
  offer('c', 'e')
  await sectionCalled('故障巡视单').tap()
  // b is no longer offered but begun, so it stays; c is begun and offered; d is neither and goes;
  // e is new.
  expect(await mine()).toEqual([
    ['b', 'c', 'e'],
    ['f-b', 'f-c', 'f-e'],
  ])
  // The downloads of wangfang have left the unsent order of liwei alone.
  signIn('liwei')
  expect(await mine()).toEqual([['a'], ['f-a']])
})

import { beforeEach, expect, test, vi } from 'vitest'
import { getNowFormatDate } from '@/core/dates'
import { moves } from '@/core/position'
import { resumes } from '@/core/screens'
import { Reply } from '../../../../demo/answers'
import { visits } from '../../../../demo/patrol/patrol'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
} from '../../../../test/client'
import { channelListCtrl } from '../channel/channelList'
import { daiBanForXunShiCtrl } from '../smart/daiBanForXunShi'
import { qianDaoCtrl, type QianDaoParams } from './qianDao'
import { openTower, qianDaoTaskListCtrl } from './qianDaoTaskList'
import { riChangXunShiCtrl } from './riChangXunShi'

const near = 'GET /xunshi/chooseTowerForRiChang'
beforeEach(() => void signIn('liwei'))

test('the towers around follow the user only where their order depends on where he is', async () => {
  const { ctrl, leave } = openScreen(() => riChangXunShiCtrl({ item: 'jiancha' }))
  await settled()
  const walk = async (latitude: string) => {
    await settled(moves.tell({ lontitude: '117.05', latitude }))
    return asked(near)!.latitudeBaidu
  }
  expect(await walk('1')).toBe('36.66')
  await ctrl.changeData(2)
  expect(await walk('2')).toBe('2')
  await ctrl.changeData(2)
  expect(asked(near)).not.toHaveProperty('paixu')
  await ctrl.active(2)
  expect(await walk('3')).toBe('3')
  await ctrl.list.loadMore()
  expect(asked(near)).toMatchObject({ currentPage: '2', latitudeBaidu: '3', major: '2', jianchaxunshi: '2' })
  ctrl.open(ctrl.list.rows[0])
  expect(shownScreen()?.params.qianDaoTowerParams).toMatchObject({
    richang_type: 2,
    jianchaxunshi: '2',
    notQueryDanger: true,
  })
  leave()
  expect(moves.wanted()).toBe(false)
})

test('the towers around arrive, however often the phone reports where the user is', async () => {
  const ctrl = await opened(() => riChangXunShiCtrl({}))
  const report = async (latitude: string) => {
    await settled(moves.tell({ lontitude: '117.05', latitude }))
  }
  const atOnce = client.answers[near]
  const arrivals: (() => void)[] = []
  answer(near, async (...request) => {
    await new Promise<void>(resolve => arrivals.push(resolve))
    return atOnce(...request)
  })
  await settled(ctrl.active(2))
  await report('36.67')
  await report('36.68')
  arrivals[0]()
  await settled()
  expect(ctrl.list.rows).not.toEqual([])
  // he has walked on meanwhile, and then stands still
  expect(asked(near)!.latitudeBaidu).toBe('36.68')
  arrivals[1]()
  await settled()
  await report('36.68005')
  expect(arrivals).toHaveLength(2)
})

test('a server without the daily list still names the towers nearby, and their pages the dangers', async () => {
  answer(near, () => new Reply(404))
  answer('GET /xunshi/chooseTowerForIndex', () => ({ status: '0', t: [{ id: 'l-qd-002', towerName: '泉东线002' }] }))
  const ctrl = await opened(() => riChangXunShiCtrl({}))
  expect([ctrl.list.rows[0].id, ctrl.list.more]).toEqual(['l-qd-002', false])
  ctrl.open(ctrl.list.rows[0])
  const { state } = await opened(() => qianDaoCtrl(shownScreen()!.params as QianDaoParams))
  expect(state.item.dangers?.[0]).toMatchObject({ recordRemarks: 'A相绝缘子破损1片' })
})

test("the user's own visit goes on, also when a colleague's of the same tower comes up from his phone later", async () => {
  const at = { towerId: 'l-qd-002', major: '1', intime: getNowFormatDate(), startedAt: 0, addr: '', photos: [] }
  visits(client.world).push(
    { ...at, opid: 'own', userid: 'u-liwei', opstatus: '1' },
    { ...at, opid: 'late', userid: 'u-wangfang', opstatus: '2' },
  )
  const { list } = await opened(() => riChangXunShiCtrl({}))
  expect(list.rows.find(({ id }) => id === 'l-qd-002')).toMatchObject({ opId: 'own', opstatus: '1', ismyflag: '1' })
})

test.each([
  [{ opstatus: '1', ismyflag: '0', opusername: '赵磊' }, '该杆塔已由赵磊巡视，不可操作'],
  [{ opstatus: '1', ismyflag: '0' }, '该杆塔已由其他人员巡视，不可操作'],
  [{ opstatus: '1', ismyflag: '1' }, 'qianDao'],
  [{ opstatus: '2', ismyflag: '0', opusername: '赵磊' }, 'qianDao'],
])('a tower with %j', (row, outcome) => {
  openTower({ id: 't', towerName: 'T', ...row })
  expect(question()?.text ?? shownScreen()?.name).toBe(outcome)
})

test('task towers are marked by their dangers, searched by name, and asked for anew when the user is back', async () => {
  const url = 'GET /xunshi/chooseTower'
  const dangers = (...types: string[]) => ({ dangers: types.map(dangerRecordType => ({ id: 'd', dangerRecordType })) })
  answer(url, () => ({ t: [{ id: 'a' }, { id: 'b', ...dangers('1') }, { id: 'c', ...dangers('1', '2') }] }))
  const { ctrl, cover, show } = openScreen(() => qianDaoTaskListCtrl({ item: 'teshu' }))
  await settled()
  expect(ctrl.list.rows.map(row => row.hasQX)).toEqual(['0', '2', '1'])
  ctrl.text.value = '001'
  await ctrl.changeTowerName()
  expect(asked(url)).toMatchObject({ xunshiDalei: '2', towerName: '001', currentPage: '1' })
  cover()
  await settled(show())
  expect(askedAll(url)).toHaveLength(3)
  // erased by the keyboard, the search is not in force any more
  ctrl.text.value = ''
  await vi.waitFor(() => expect(asked(url)).toMatchObject({ towerName: '' }), 5000)
})

test('a refused daily list says why, can be tried again, and leaves no rows of the other tab', async () => {
  const ctrl = await opened(() => riChangXunShiCtrl({}))
  answer(near, silence)
  await ctrl.active(2).catch(() => {})
  expect([ctrl.list.rows, ctrl.list.failed]).toEqual([[], true])
  answer(near, () => ({ status: '1', flag: '未分配班组' }))
  await ctrl.list.retry()
  expect([ctrl.list.refusal, ctrl.list.failed]).toEqual(['未分配班组', true])
})

test('a choice that stays in force under the other tab is shown there, and can be lifted', async () => {
  const ctrl = await opened(() => riChangXunShiCtrl({}))
  await ctrl.changeData(3)
  await ctrl.active(2)
  expect(ctrl.chips()).toEqual([{ value: 3, text: '三跨', on: true }])
  await ctrl.changeData(3)
  expect(ctrl.chips()).toEqual([])
})

test.each<[string, (list: ReturnType<typeof riChangXunShiCtrl>['list']) => unknown]>([
  ['a pull', list => list.refresh()],
  ['the way back from a tower', list => list.renew()],
])('%s shows the towers of the place that the user has walked to', async (_case, again) => {
  const ctrl = await opened(() => riChangXunShiCtrl({}))
  client.fix = { latitude: 36.7, longitude: 117.1, altitude: 80 }
  await again(ctrl.list)
  expect(asked(near)).toMatchObject({ latitudeBaidu: '36.7', longitudeBaidu: '117.1' })
})

test.each([
  ['of the tasks', 'GET /xunshi/chooseTower', () => qianDaoTaskListCtrl({ item: 'teshu' })],
  ['of the towers around', near, () => riChangXunShiCtrl({})],
  ['of the to-dos', 'GET /xunshi/chooseTowerForDaiBan', () => daiBanForXunShiCtrl('daiBanForXunShi')],
  ['of the channels', 'GET /xunshi/getTongdaoXunShiList', () => channelListCtrl('periodic')],
])('a list %s that was left open in the evening is asked for again in the morning', async (_, url, open) => {
  vi.setSystemTime(new Date(2026, 11, 1, 20))
  openScreen<unknown>(open)
  await settled()
  resumes.tell()
  vi.setSystemTime(new Date(2026, 11, 2, 7))
  await settled(resumes.tell())
  expect(askedAll(url)).toHaveLength(2)
})

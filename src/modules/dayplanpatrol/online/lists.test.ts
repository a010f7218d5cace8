/*
 * Tests the list of day plans and the list of a plan's towers against a simulated server, phone
 * and user. A test opens a controller, lets its loading settle, and then compares the rows with
 * the last request that was asked. Scripted answers replace the server's where paging, lost signal
 * or repeated rows matter. What one list stores in the context is read by the next, so the order
 * of opening and tapping within a test counts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { checkIn, storeCheckOut } from '@/domain/local/visits'
import { dayPlan, dayPlans } from '../../../../demo/dayplanpatrol/plans'
import {
  answer,
  asked,
  client,
  openScreen,
  settled,
  shownScreen,
  signIn,
  silence,
  tapSheet,
} from '../../../../test/client'
import { badgesOf, manualPatrolCtrl } from './manualPatrolList'
import { gotoDangerDetail, hasQX } from './problems'
import { towerPatrolCtrl } from './towerPatrol'

const plansUrl = 'POST /manualPatrol/list'
const towersUrl = 'POST /xunshi/getManualPatrolTower'
beforeEach(() => void signIn('liwei'))
async function open<T>(ctrl: () => T) {
  const screen = openScreen(ctrl)
  await settled()
  return screen
}

test('13 pending plans come in pages of six', async () => {
  const plans = dayPlans(client.world)
  // Empties and refills the world's own array, since the server answers from that one. The ids p0
  // to p12 make pages of 6, 6 and 1.
  plans.splice(0, Infinity, ...Array.from({ length: 13 }, (_, at) => ({ ...plans[0], id: `p${at}` })))
  const { list } = (await open(manualPatrolCtrl)).ctrl
  const query = { pageSize: '6', status: '0', planTypeFlag: '2', spepatrolType: '', towerOwerId: 'u-liwei' }
  expect(asked(plansUrl)).toEqual({ ...query, pageNo: '1' })
  await list.loadMore()
  expect(list).toMatchObject({ rows: { length: 12 }, more: true })
  await list.loadMore()
  expect(list).toMatchObject({ rows: { length: 13 }, more: false })
})

test('the kind narrows the pending plans until a tab is chosen, and the tab is remembered', async () => {
  const { ctrl } = await open(manualPatrolCtrl)
  void ctrl.corner()!.tap()
  await tapSheet('特殊巡视')
  expect(ctrl.rows.map(plan => plan.planType)).toEqual(['4', '6'])
  await ctrl.show('2')
  // The finished plans are asked for with their status alone, so the field is absent and not
  // merely empty. Choosing the tab has also cleared the kind, which is why it is '' after the way
  // back to tab '1'.
  expect(asked(plansUrl)).not.toHaveProperty('spepatrolType')
  expect(ctrl.corner()).toBeUndefined()
  await ctrl.open(ctrl.rows[0])
  expect((await open(() => towerPatrolCtrl(shownScreen()!.params as never))).ctrl.tab).toBe('2')
  // A new controller starts on the remembered tab, because `??=` sets '1' only where the context
  // holds none.
  expect((await open(manualPatrolCtrl)).ctrl.tab).toBe('2')
  await ctrl.show('1')
  expect(asked(plansUrl)!.spepatrolType).toBe('')
  await ctrl.open(ctrl.rows[0])
  expect(context.towerPatrolType).toBe('1')
  await open(() => towerPatrolCtrl(shownScreen()!.params as never))
  expect(context.dayTaskId).toEqual(ctrl.rows[0].id)
})

test.each([
  ['4', ['#4089A3', '#b33f54d1']],
  ['5', ['#028aff', '#3fa0b3']],
  ['2', []],
])('the badges of a plan of type %s', (planType, colours) => {
  expect(badgesOf({ id: 'p', planType }).map(badge => badge.color)).toEqual(colours)
})

const towersOf = async (id = 'dp-1') =>
  open(() => towerPatrolCtrl({ item: { id, planTowerNums: 10, cTowerNums: '3' } }))
const named = (from: number, count: number) => Array.from({ length: count }, (_, at) => ({ towerId: `t${from + at}` }))

test('towers come by ten from one position, each once, and by six after a change of tab', async () => {
  // Page 1 brings t0 to t9 and page 2 brings t9 to t18. Of these 20 rows t9 is a repeat, so 19
  // remain. Later pages have no towers, which must end the list without counting as a failure.
  answer(towersUrl, ({ currentPage }) => ({ t: { 1: named(0, 10), 2: named(9, 10) }[currentPage] }))
  const { ctrl } = await towersOf()
  expect(ctrl.badge('1')).toBe('7')
  expect(ctrl.badge('2')).toBe('3')
  // The user moves between two pages. Page 2 must still be asked from the old place, or the order
  // by distance would shift under the rows already shown; the new latitude 37 counts only from the
  // change of tab.
  client.fix = { latitude: 37, longitude: 118, altitude: 80 }
  await ctrl.list.loadMore()
  const near = { longitudeBaidu: '117.05', latitudeBaidu: '36.66' }
  expect(asked(towersUrl)).toEqual({ ...near, currentPage: '2', pageNum: '10', dayTaskId: 'dp-1', opstatus: '1' })
  await ctrl.list.loadMore()
  expect(ctrl.rows).toHaveLength(19)
  expect(ctrl.list.more).toBe(false)
  expect(ctrl.list.failed).toBe(false)
  await ctrl.show('2')
  expect(asked(towersUrl)).toMatchObject({ currentPage: '1', pageNum: '6', opstatus: '2', latitudeBaidu: '37' })
  // The scripted answer ignores the page size, so ten rows come although six were asked for.
  expect(ctrl.rows).toHaveLength(10)
})

test('the tabs count the towers that the office has added during a visit', async () => {
  const { ctrl, cover, show } = await towersOf()
  cover()
  const plan = dayPlan(client.world, 'dp-1')!
  // Of the plan's 4 towers one gets done and two are added: 4 - 1 + 2 = 5 are left. The badges
  // must follow the server here, not the 10 and 3 that the plan was opened with.
  plan.towers[0].done = true
  plan.towers.push({ id: 'new-1', towerId: 'l-qd-005', done: false }, { id: 'new-2', towerId: 'l-qd-006', done: false })
  await settled(show())
  expect({ left: ctrl.badge('1'), rows: ctrl.rows.length, done: ctrl.badge('2') }).toEqual({
    left: '5',
    rows: 5,
    done: '1',
  })
})

test('a tower that was patrolled without signal says so until its visit has gone up', async () => {
  const at = { latitude: 36.66, lontitude: 117.05 }
  const visit = await checkIn({ opobjid: 'l-qd-001', day_task_id: 'dp-1' }, at)
  // This visit belongs to another plan, so the second tower must show no offline state in the list
  // of dp-1.
  await checkIn({ opobjid: 'l-qd-002', day_task_id: 'dp-2' }, at)
  const { ctrl } = await towersOf()
  const said = () => ctrl.rows.slice(0, 2).map(row => `${ctrl.look(row).lines![0]}`.split('　')[0])
  // The stored visits may be read after the rows are shown, so the test waits for the text.
  await vi.waitFor(() => expect(said()).toEqual(['离线巡视中', '地形：山地']))
  await storeCheckOut(visit, at)
  await ctrl.list.renew()
  await vi.waitFor(() => expect(said()).toEqual(['已离线巡视，待上传', '地形：山地']))
})

test('the towers stand when the list cannot be renewed', async () => {
  const { ctrl } = await towersOf()
  answer(towersUrl, silence)
  // A rejected renewal must not end the test; what counts is that the 4 old rows stay while the
  // list is marked as failed.
  await ctrl.list.renew().catch(() => {})
  expect({ rows: ctrl.rows.length, failed: ctrl.list.failed }).toEqual({ rows: 4, failed: true })
})

test('a tower leads to its problems, to a report and to the check-in', async () => {
  const { ctrl } = await towersOf()
  const [sound, tower] = ctrl.rows
  // The third row is the second with only its first problem kept, which changes the result from
  // '1' to '2'.
  expect([sound, tower, { ...tower, dangers: tower.dangers!.slice(0, 1) }].map(hasQX)).toEqual(['0', '1', '2'])
  gotoDangerDetail(tower.dangers![0])
  expect(shownScreen()).toMatchObject({ name: 'hazardMyDetail', params: { item: { id: 'hazard-l-qd-002' } } })
  void ctrl
    .actions(tower)
    .find(button => button.label === '上报')!
    .tap()
  await tapSheet('缺陷')
  const item = { id: 'l-qd-002', lineId: 'l-qd', lineName: '220kV泉东线', foundWay: '2' }
  expect(shownScreen()).toMatchObject({ name: 'defectReport', params: { item } })
  await ctrl.open(tower)
  expect(shownScreen()!.params).toMatchObject({
    qianDaoTowerParams: { id: 'l-qd-002', richang_type: 1, jianchaxunshi: '0' },
    whDayTaskItem: { id: 'dp-1' },
  })
})

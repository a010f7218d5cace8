import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { locals } from '@/core/locals'
import type { FlightPlan } from '@/domain/flight/dayPlan'
import { keyOf } from '@/kit/saving/keptDraft'
import type { ListButton } from '@/kit/list/listScreen'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { Reply } from '../../../../demo/answers'
import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  opened,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { tapButton } from '../../../../test/lists'
import { wingDraft } from '../requests'
import { type PlanList, planListCtrl } from './planList'

const cloud = '/plantask/app/flightTaskDay'
const urls: Record<PlanList, string> = {
  flightPlan: 'GET /flightTaskDay/flightTaskDayList',
  fixedWingPatrol: 'GET /fixedWing/fixedWingDayList',
  provinceFlightPlan: `GET ${cloud}/flightTaskDayList`,
  provinceFixFlightPlan: `GET ${cloud}/flightTaskDayList`,
}
async function open(list: PlanList, ...plans: Partial<FlightPlan>[]) {
  const province = list.startsWith('province')
  signIn(province ? 'gaolin' : 'chenfei')
  context.provincial = province ? '1' : '0'
  if (plans.length) answer(urls[list], () => ({ status: '1', t: plans }))
  const screen = await opened(() => planListCtrl({ list }))
  return screen
}
async function tap(buttons: ListButton[], label: string, reply?: string) {
  await tapButton(buttons, label)
  if (reply) await tapQuestion(reply)
}

const offline = { status: '1', smsStatus: '1', planTowerNums: '10' }
const [away, unapproved] = ['该计划正在离线巡视中...', '该计划暂未审批，请联系审批人员!']
test.each<[PlanList, Partial<FlightPlan>, string | undefined]>([
  ['flightPlan', { status: '0' }, 'planDayConfirm'],
  ['flightPlan', { status: 1, cTowerNums: 0, planTowerNums: 8 }, 'flightTour'],
  ['flightPlan', { ...offline, cTowerNums: '9' }, away],
  ['flightPlan', { ...offline, cTowerNums: '10' }, 'flightTour'],
  ['flightPlan', offline, away],
  ['flightPlan', { status: '10' }, unapproved],
  ['flightPlan', { status: '5' }, undefined],
  ['fixedWingPatrol', { status: '0' }, 'fixedWingConfirm'],
  ['provinceFlightPlan', { status: '0' }, 'provincePlanDayConfirm'],
  ['provinceFlightPlan', { status: '1', taskstatus: 2 }, 'provinceFlightTour'],
  ['provinceFlightPlan', { ...offline, cTowerNums: 5 }, away],
  ['provinceFixFlightPlan', { status: '0' }, 'provinceFixPlanDayConfirm'],
  ['provinceFixFlightPlan', { ...offline, cTowerNums: 5 }, 'provinceFixPlanDayRecord'],
  ['provinceFixFlightPlan', { status: '10', taskstatus: '2' }, undefined],
])('in %s a tap on %o brings %s', async (list, plan, brought) => {
  const screen = await open(list, plan)
  context.dayTaskId = 'on foot'
  await settled(screen.open(screen.rows[0]))
  expect(shownScreen()?.name ?? question()?.text).toBe(brought)
  // only the flight itself takes the plan from who is walking one
  expect(context.dayTaskId).toBe('on foot')
})

test.each([
  { status: '1', taskstatus: '2' },
  { status: '5', taskstatus: '1' },
])('a plan that stands at %o leads to the flight that was begun in it', async plan => {
  const screen = await open('provinceFixFlightPlan', { id: 'wing-4', ...plan })
  await settled(screen.open(screen.rows[0]))
  expect(shownScreen()).toBeUndefined()

  locals.setObject(keyOf(wingDraft({ id: 'wing-4' })), { id: 'a-flight' })
  await settled(screen.open(screen.rows[0]))
  expect(shownScreen()?.name).toBe('provinceFixPlanDayRecord')
})

test('a search by days narrows all tabs but the first; a tap shows the other type', async () => {
  const screen = await open('flightPlan')
  const first = { pageNo: '1', planType: '2', taskstatus: '0', current: 'u-chenfei', firstDateStr: '', endDateStr: '' }
  expect(asked(urls.flightPlan)).toEqual(first)
  expect(screen.filter).toBeUndefined()
  await screen.show('2')
  const days = { firstDateStr: '2024-05-01', endDateStr: '2024-05-09' }
  Object.assign(screen.filter!.form, days)
  await screen.filter!.search()
  await screen.show('1')
  expect(asked(urls.flightPlan)).toEqual({ ...first, ...days, taskstatus: '1' })
  await screen.show('0')
  expect(asked(urls.flightPlan)).toEqual(first)
  await screen.corner()!.tap()
  await screen.open(screen.rows[0])
  expect(shownScreen()!.params).toMatchObject({ item: { id: 'dp-9' }, type: '3' })
})

test('a tab is remembered for its own list alone: at the same place another list has another one', async () => {
  await (await open('flightPlan')).show('1')
  expect((await open('flightPlan')).tab).toBe('1')
  const wings = await open('fixedWingPatrol')
  expect([wings.tab, asked(urls.fixedWingPatrol)?.taskstatus]).toEqual(['0', '0'])
  // the list of work orders opens on the tab that was tapped last, on whichever list
  expect(context.jhStatus).toBe('1')
})

test('the count of one type of plans does not stand over the empty list of the other', async () => {
  const screen = await open('provinceFixFlightPlan')
  expect(screen.badge('0')).toBe('2')
  await screen.corner()!.tap()
  expect(screen.rows).toEqual([])
  expect(screen.badge('0')).toBe('')
})

test('ten plans may have more behind them; the cloud is asked on a provincial deployment only', async () => {
  const screen = await open('provinceFixFlightPlan', ...Array.from({ length: 10 }, (_, id) => ({ id: `${id}` })))
  await screen.list.loadMore()
  expect(asked(urls.provinceFixFlightPlan)!.pageNo).toBe('2')
  expect(screen.rows).toHaveLength(20)
  expect(screen.badge('0')).toBe('10')
  context.provincial = '0'
  await screen.restart()
  expect(askedAll(urls.provinceFixFlightPlan)).toHaveLength(2)
  expect(screen.rows).toEqual([])
})

test.each<[PlanList, string, object]>([
  ['flightPlan', 'POST /flightTaskDay/saveTaskDayConfirm', { id: expect.any(String), dayTaskId: 'dp-8', status: '1' }],
  [
    'fixedWingPatrol',
    'POST /flightTaskDay/saveTaskDayConfirm',
    { id: expect.any(String), dayTaskId: 'wing-1', status: '1' },
  ],
  ['provinceFlightPlan', `POST ${cloud}/uploadTaskDayConfirm`, { dayId: 'dp-10', status: 1 }],
])('%s applies for an offline flight, once', async (list, url, own) => {
  const screen = await open(list)
  const apply = (reply: string) => tap(screen.actions(screen.rows[0]), '申请离线飞行', reply)
  await apply('否')
  await apply('是')
  expect(toasts()).toEqual(['申请离线飞行成功!'])
  await vi.waitFor(() => expect(screen.look(screen.rows[0]).right).toBe('离线巡视中'))
  await apply('是')
  expect(feedback.overlays.at(-1)!.text).toBe('不可重复申请！')
  expect(askedAll(url).map(({ json, params }) => json ?? params)).toEqual([
    { submitUser: context.user.id, lineSection: screen.rows[0].name, ...own },
  ])
})

test.each<[PlanList, boolean]>([
  ['flightPlan', true],
  ['provinceFlightPlan', true],
  // its flights are written down by hand, with signal
  ['fixedWingPatrol', false],
])('who hands a plan of %s over for an offline flight is led to its download: %s', async (list, isLed) => {
  const screen = await open(list)
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  if (!isLed) return expect(question()).toBeUndefined()
  await vi.waitUntil(question)
  await tapQuestion('去下载')
  expect(shownScreen()).toMatchObject({ name: 'xunshiPlan_offline', params: { item: '2' } })
})

test('a plan that lies on the phone already is not offered for download', async () => {
  const screen = await open('flightPlan')
  await download.dayPlan(screen.rows[0].id)
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  await vi.waitFor(() => expect(screen.look(screen.rows[0]).right).toBe('离线巡视中'))
  expect(question()).toBeUndefined()
})

test('a plan that a colleague has confirmed meanwhile is read first', async () => {
  const screen = await open('provinceFlightPlan')
  dayPlan(client.world, screen.rows[0].id)!.status = '1'
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  expect(question()?.text).toBe('该记录刚有变化，请核对后再操作。')
  expect(client.requests.filter(({ key }) => key.startsWith('POST'))).toEqual([])
  expect(screen.look(screen.rows[0]).right).toBe('已确认')
})

test('a plan is handed over also where the server fails to say how it stands', async () => {
  const screen = await open('provinceFlightPlan')
  answer(urls.provinceFlightPlan, failure)
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  expect(askedAll(`POST ${cloud}/uploadTaskDayConfirm`)).toHaveLength(1)
})

test('an application that the cloud refuses, or does not answer, says so', async () => {
  const screen = await open('provinceFlightPlan')
  for (const reply of [() => ({ status: '1' }), silence]) {
    answer(`POST ${cloud}/uploadTaskDayConfirm`, reply)
    await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  }
  expect(toasts()).toEqual(['申请离线飞行失败!'])
  expect(question()?.text).toBe('申请失败，请稍后尝试重新上传')
})

test('an application in a session that has ended offers the login, and says nothing else', async () => {
  const screen = await open('provinceFlightPlan')
  answer(`POST ${cloud}/uploadTaskDayConfirm`, () => new Reply(401, ''))
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  expect(feedback.questions.map(({ title }) => title)).toEqual(['登录已失效'])
})

test.each<[PlanList, string]>([
  ['flightPlan', 'POST /flightTaskDay/saveTaskDayConfirm'],
  ['provinceFlightPlan', `POST ${cloud}/uploadTaskDayConfirm`],
])('%s: an application whose answer got lost is not made twice', async (list, url) => {
  const screen = await open(list)
  const works = client.answers[url] ?? client.cloudAnswers[url]
  answer(url, (...call) => (works(...call), silence()))
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  // without its download he could not fly it: it is offered all the same
  await vi.waitUntil(() => question()?.title === '离线飞行')
  await tapQuestion('以后再说')
  if (question()) await tapQuestion('确定')
  await tap(screen.actions(screen.rows[0]), '申请离线飞行', '是')
  expect(askedAll(url)).toHaveLength(1)
  expect(feedback.overlays.at(-1)!.text).toBe('不可重复申请！')
})

test.each([
  // the list is also read before the request, to see how the plan stands
  ['0', '空域终结成功!', 3],
  ['2', '空域未批准,无法终结!', 3],
  ['3', '不是运检班组长角色,无法终结!', 3],
  ['1', '空域终结失败!', 2],
])('a termination answered %s says %s', async (status, said, loads) => {
  const plan = { id: 'p', status: '1', airspaceApplyType: '4' }
  const screen = await open('provinceFlightPlan', plan)
  answer(`POST ${cloud}/handChangeTaskStatus`, () => ({ status }))
  await tap(screen.actions(screen.rows[0]), '空域终结', '是')
  expect(asked(`POST ${cloud}/handChangeTaskStatus`)).toEqual(plan)
  expect(toasts()).toEqual([said])
  expect(askedAll(urls.provinceFlightPlan)).toHaveLength(loads)
})

test('a termination without an answer loads the list anew: it may have arrived', async () => {
  const screen = await open('provinceFlightPlan', { id: 'p', status: '1', airspaceApplyType: '4' })
  answer(`POST ${cloud}/handChangeTaskStatus`, silence)
  await tap(screen.actions(screen.rows[0]), '空域终结', '是')
  expect(askedAll(urls.provinceFlightPlan)).toHaveLength(3)
})

test('a route is exported under the name of its file, not of its folder; one without an address is not', async () => {
  const publish = vi.spyOn(files, 'publish').mockResolvedValue()
  const screen = await open('provinceFixFlightPlan')
  const url = 'GET /autoflight/app/towerParts/getExportRouteList'
  await tap(screen.actions(screen.rows[0]), '导出航线')
  expect(asked(url)).toEqual({ lineId: 'l-qd', startOrderNum: '1', endOrderNum: '8' })
  await tapSheet('001-008通道航线(翔鹰V20)')
  await tapQuestion('是')
  await vi.waitFor(() => expect(publish).toHaveBeenCalledWith('l-qd-001-008.kml', expect.anything()))
  await settled()

  answer(url, () => ({ t: [{ pathName: '甲' }, { pathName: '乙', outUrl: 'http://demo.test/static/gone.kml' }] }))
  await tap(screen.actions(screen.rows[0]), '导出航线')
  await tapSheet('甲()')
  expect(toasts().at(-1)).toBe('航线下载地址缺失!')
  expect(question()).toBeUndefined()
  expect(sheet()).toBeUndefined()
  await tap(screen.actions(screen.rows[0]), '导出航线')
  await tapSheet('乙()')
  await tapQuestion('是')
  expect(feedback.overlays.at(-1)?.text).toBe('下载失败')
  expect(publish.mock.calls).toHaveLength(1)
})

test('the contact is dialled where there is one', async () => {
  const screen = await open('provinceFixFlightPlan')
  await tap(screen.buttons(), '联系电话')
  delete client.world.settings.flight_plan_phone
  await tap(screen.buttons(), '联系电话')
  expect(vi.mocked(phone.dial).mock.calls).toEqual([['0531-55550186']])
  expect(toasts()).toEqual(['该电话暂未设置...'])
})

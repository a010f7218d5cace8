import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { goto, leave, resumes, stack } from '@/core/screens'
import { plans } from '../../../../demo/uavorders/audits'
import {
  answer,
  askedAll,
  client,
  loseAnswers,
  openScreen,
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
import { hubCtrl, type HubParams } from './hub'
import { monthPlans, planChanges } from './planReviews'

const list = 'GET /backLogNew/findBackLogList'
const alarms = 'GET /gdglAlarmPatrol/getAlarmShenpiList'
const batch = 'POST /mouthPlanReview/plMouthReview'
// no alarm waits, unless a test says so
beforeEach(() => answer(alarms, () => ({ status: '0' })))

async function hub(edition: HubParams['edition'] = 'city') {
  goto('index')
  goto(edition === 'city' ? 'dshwjlistDangerRecord' : 'backLog')
  const opened = openScreen(() => hubCtrl({ edition }), stack.at(-1)!.life)
  await settled()
  const { sections } = opened.ctrl
  const shown = () => sections.value.map(({ category }) => category?.label)
  const rows = (label: string) => sections.value.find(({ category }) => category?.label === label)!.rows
  const chose = (label: string) =>
    opened.ctrl.choseSelect(opened.ctrl.categories.findIndex(category => category.label === label))
  return { ...opened, shown, rows, chose }
}
async function tickedPlans(...places: number[]) {
  signIn('sunhao')
  const opened = await hub()
  opened.chose('计划审核')
  for (const at of places) opened.ctrl.checktXunshiTower(monthPlans, opened.rows('计划审核')[at])
  return opened
}

test('a category is kept over a review, and forgotten on the way back; new alarms stand above any', async () => {
  signIn('sunhao')
  const { ctrl, shown, show, chose } = await hub()
  expect(shown()).toEqual(expect.arrayContaining(['计划审核', '计划变更', '空域申请', '工作任务单']))
  void ctrl.toggleSelect()
  expect(sheet()).toHaveLength(9)
  await tapSheet('空域申请')
  expect(shown()).toEqual(['空域申请'])
  expect(context.shTypeIndex).toBe(6)

  answer(alarms, () => ({ status: '1', t: [{ id: 'a', orderLevel: 3 }] }))
  await settled(show())
  expect(shown()).toEqual(['告警巡视', '空域申请'])
  chose('空域申请')
  expect(shown()).toEqual(['空域申请'])
  await leave()
  expect(context.shTypeIndex).toBe(8)
})

test.each([
  ['wjList', 390, 'wjsh', 'wjItem'],
  ['workTaskList', 390, 'wkRepairDefectList', 'item'],
  ['workTaskList', 390, 'wkEvaluation', 'item', 2],
  ['workTaskList', 390, 'wkEvaluation', 'item', 0],
  ['monthPlanList', 390, 'mouthPlanReviewList', 'item'],
  ['changeRecordList', 390, 'changeMouthPlanReviewList', 'item'],
  ['jjbPlanLogList', 499, 'jjbPlanLogSignature', 'item'],
  ['jjbPlanLogList', 500, 'jjbPlanLogIpdSignature', 'item'],
  ['uavPlanList', 390, 'uavPlanReviewList', 'item'],
  ['uavPlanWorkTicketList', 390, 'uavPlanWorkTicketReviewList', 'item'],
])('a row of %s, %i wide, opens %s whole', async (name, clientWidth, state, param, taskStatus = 3) => {
  vi.stubGlobal('document', { documentElement: { clientWidth, clientHeight: 800 } })
  const row = { id: 'x', taskStatus, more: 'kept' }
  signIn('sunhao')
  answer(list, () => ({ status: '1', t: { [name]: [row] } }))
  const { ctrl } = await hub()
  const [{ category, rows }] = ctrl.sections.value
  await ctrl.look(category, rows[0]).onClick!()
  expect(shownScreen()).toMatchObject({ name: state, params: { [param]: row } })
})

test('a list of an unknown name is shown, and opens as what the user says it is', async () => {
  signIn('sunhao')
  const row = { id: 'x' }
  answer(list, () => ({ status: '1', t: { backLogNum: 1, wjList: [], kysqList: [row] } }))
  const { ctrl, chose } = await hub()
  expect(ctrl.sections.value).toEqual([{ rows: [row] }])
  chose('线路验收')
  expect(ctrl.sections.value).toEqual([])
  // the reviews of hazards and defects have such names
  chose('隐患缺陷')
  expect(ctrl.sections.value).toEqual([{ rows: [row] }])
  chose('空域申请')
  const [{ category, rows }] = ctrl.sections.value
  void ctrl.look(category, rows[0]).onClick!()
  expect(sheet()).toEqual(['交接班日志', '空域申请', '工作任务单', '隐患或缺陷审核'])
  await tapSheet('隐患或缺陷审核')
  expect(await tapQuestion('确定')).toBe('手机端暂不能办理')
  void ctrl.look(category, rows[0]).onClick!()
  await tapSheet('空域申请')
  expect(shownScreen()).toMatchObject({ name: 'uavPlanReviewList', params: { item: row } })
})

test('a batch sends the ticked rows that are still listed, in the order of ticking', async () => {
  await tickedPlans(2, 1, 0)
  const [first, , third] = plans(client.world).month
  plans(client.world).month = [first, third]
  const { ctrl, shown } = await hub()
  await ctrl.reviewNext(planChanges, '1')
  expect(feedback.overlays.at(-1)?.text).toBe('请选择变更计划')
  await ctrl.reviewNext(monthPlans, '1')
  expect(askedAll(batch).map(({ json }) => json)).toEqual([{ whTaskMonths: [third, first], reviewFlag: '1' }])
  expect(toasts()).toEqual(['审核成功'])
  expect(context.checkPlan).toEqual([])
  void ctrl.toggleSelect()
  await tapSheet('全部')
  expect(shown()).not.toContain('计划审核')
})

test.each([
  ['refused drops the ticks', () => ({ status: '1', flag: '无权审核' }), '无权审核', 0, 2],
  ['not answered keeps them', silence, '请求失败！', 1, 3],
])('a batch that is %s', async (_what, reply, told, left, loads) => {
  const { ctrl } = await tickedPlans(0)
  answer(batch, reply)
  await ctrl.reviewNext(monthPlans, '1')
  expect(toasts()).toEqual([told])
  expect(ctrl.ticked(monthPlans)).toHaveLength(left)
  expect(askedAll(list)).toHaveLength(loads)
})

test('a decision does not put the alarms above the other plans again', async () => {
  answer(alarms, () => ({ status: '1', t: [{ id: 'a', orderLevel: 3 }] }))
  const { ctrl, shown } = await tickedPlans(0)
  await ctrl.reviewNext(monthPlans, '1')
  expect(shown()).toEqual(['计划审核'])
})

test('a batch that was decided although its answer got lost is not sent again', async () => {
  const { ctrl } = await tickedPlans(0)
  loseAnswers(batch)
  await ctrl.reviewNext(monthPlans, '2')
  expect(question()?.text).toBe('该记录已进入下一步，请核对是否为您提交的结果。')
  expect(toasts()).toEqual([])
  await ctrl.reviewNext(monthPlans, '2')
  expect(askedAll(batch)).toHaveLength(1)
  expect(feedback.overlays.at(-1)?.text).toBe('请选择审核计划')
})

test('a batch whose answer got lost is not sent again before the list could be loaded anew', async () => {
  const { ctrl } = await tickedPlans(0)
  const [decided, listed] = [client.answers[batch], client.answers[list]]
  answer(batch, (...call) => (decided(...call), answer(list, silence), silence()))
  await ctrl.reviewNext(monthPlans, '1').catch(() => {})
  await ctrl.reviewNext(monthPlans, '1').catch(() => {})
  expect(askedAll(batch)).toHaveLength(1)
  answer(list, listed)
  // he is told that the plans are decided, as his first decision may have been the other one
  await ctrl.reviewNext(monthPlans, '2')
  expect(askedAll(batch)).toHaveLength(1)
  expect(await tapQuestion('确定')).toBe('该记录已进入下一步，请核对是否为您提交的结果。')
  await ctrl.reviewNext(monthPlans, '2')
  expect(feedback.overlays.at(-1)?.text).toBe('请选择审核计划')
})

test('a plan that has passed its review, though the answer got lost, is not published by the second tap', async () => {
  const { ctrl } = await tickedPlans(0)
  answer(batch, () => ((plans(client.world).month[0].status = '8'), answer(list, silence), silence()))
  await ctrl.reviewNext(monthPlans, '1').catch(() => {})
  answer(list)
  await ctrl.reviewNext(monthPlans, '1')
  expect(askedAll(batch)).toHaveLength(1)
  expect(ctrl.decisions(monthPlans).map(({ label }) => label)).toEqual(['发布'])
})

test('plans that wait to be published are not returned', async () => {
  plans(client.world).month[0].status = 8
  const { ctrl } = await tickedPlans()
  expect([monthPlans, planChanges].map(one => ctrl.decisions(one).map(({ label }) => label))).toEqual([
    ['发布'],
    ['通过', '退回'],
  ])
})

test('the ticked plans decide which buttons there are, and a plan of the other kind cannot join them', async () => {
  plans(client.world).month[1].status = 8
  const { ctrl } = await tickedPlans(1, 0)
  expect(feedback.overlays.at(-1)?.text).toBe('待审核和待发布的计划不能同时选择')
  expect(ctrl.ticked(monthPlans)).toHaveLength(1)
  expect(ctrl.decisions(monthPlans).map(({ label }) => label)).toEqual(['发布'])
})

test.each([
  [{ status: '0', flag: '系统繁忙' }, '系统繁忙'],
  [{ status: '0', t: '查询失败' }, '查询失败'],
  [{ status: '1', flag: '查询成功' }, ''],
])('a refused list does not pass for one without to-dos, nor the other way round: %o', async (reply, refusal) => {
  signIn('sunhao')
  answer(list, () => reply)
  const { ctrl } = await hub()
  expect(ctrl.toDos).toMatchObject({ rows: [], loaded: true, failed: !!refusal, refusal })
})

test('the province asks the cloud, and has neither alarms nor batches', async () => {
  signIn('gaolin')
  context.provincial = '1'
  const { ctrl } = await hub('province')
  const opened = ctrl.sections.value.map(({ category, rows }) => (category!.open(rows[0]), shownScreen()!.name))
  expect(opened).toEqual([
    'newYearDetail',
    'newMonthDetail',
    'newWeekDetail',
    'newWorkTaskDetail',
    'newDayDetail',
    'newMonthPlanChangeDetail',
    'newWorkTaskChangeDetail',
    'newYearPlanChangeDetail',
  ])
  expect(client.requests.map(({ key }) => key)).toEqual(['GET /plantask/app/backLogNew/findBackLogList'])
  expect(ctrl.categories.filter(({ batch }) => batch)).toEqual([])
})

test('what waits is asked for again in the morning, where the screen was left open in the evening', async () => {
  vi.setSystemTime(new Date(2026, 11, 1, 20))
  signIn('sunhao')
  await hub()
  vi.setSystemTime(new Date(2026, 11, 2, 7))
  await settled(resumes.tell())
  expect(askedAll(list)).toHaveLength(2)
})

test('plans that were corrected, or decided on, since they were ticked do not go out unread', async () => {
  const { ctrl } = await tickedPlans(0, 1, 2)
  const { month } = plans(client.world)
  month[0].status = '8'
  month[1].workContent = '031-060号杆塔通道巡视'
  await ctrl.reviewNext(monthPlans, '1')
  expect(await tapQuestion('确定')).toBe('所选计划刚被修改或处理，请核对后重新提交')
  expect(askedAll(batch)).toEqual([])
  await ctrl.reviewNext(monthPlans, '1')
  expect(askedAll(batch)[0].json.whTaskMonths).toEqual([month[1], month[2]])
})

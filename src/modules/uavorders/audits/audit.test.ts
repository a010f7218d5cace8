/*
 * Tests the review form of `auditCtrl` for the papers of the city and of the cloud. A test usually
 * opens a paper, decides on it, and then looks at the requests sent, the messages shown and the
 * screen that is left on top. The tables at the start cover what is sent and what is held back for
 * want of a choice or an opinion; later tests alter the stored paper or the server's answers
 * between opening and submitting. Both are reached through `client`, so it matters whether a
 * change comes before or after the form is opened.
 */
import { expect, test } from 'vitest'
import { feedback } from '@/core/feedback'
import { goto, type StateName } from '@/core/screens'
import { plans } from '../../../../demo/uavorders/audits'
import { asOrder, orderOf } from '../../../../demo/uavorders/orders'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  halfAMinutePasses,
  loseAnswers,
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
import { endClient, open as openForm } from '../../../../test/forms'
import { auditCtrl, type AuditParams } from './audit'
import type { Paper } from './paper'

/**
 * Opens the form as the reviewer of that kind of paper, with the list's screen beneath the
 * detail's, so that a test can see whether a decision led back to the list. `decide` fills in the
 * form and submits it in one step; without a second argument the opinion is empty.
 */
async function open(kind: AuditParams['kind'], entry: Paper) {
  // the list hands an order over whole
  const item = { ...(kind === 'cityOrder' && asOrder(orderOf(client.world, false, entry.id!)!)), ...entry }
  signIn(kind.startsWith('city') ? 'sunhao' : 'liuyang')
  goto(kind.startsWith('city') ? 'dshwjlistDangerRecord' : 'backLog')
  // any of the reviews' states: they all have this page
  goto('newYearDetail', { item })
  const ctrl = await opened(() => auditCtrl({ kind, item }))
  // The comma expression fills the form first and returns the promise of `submit`, which the tests
  // await.
  const decide = (choice: string, auditOpinion = '') => (
    Object.assign(ctrl.form, { choice, auditOpinion }),
    ctrl.submit()
  )
  return { ...ctrl, decide }
}
/**
 * Counts writes to either server; an empty list proves that nothing was decided, though details
 * may have been read.
 */
const posts = () => client.requests.filter(({ key }) => key.startsWith('POST'))
const me = 'u-liuyang'
/**
 * Has a blank and an ampersand, so that encoding shows: the cloud is sent a%20%26b, the city the
 * text as typed.
 */
const typed = 'a &b'
/** As the cloud is sent it. */
const auditOpinion = encodeURIComponent(typed)
/**
 * Matches the start of a date, a four-digit year and a dash, so the cases do not depend on the day
 * they run.
 */
const day = expect.stringMatching(/^\d{4}-/)

// Each case gives the kind, the paper, the choice, the last part of the address and the body
// expected. An airspace's one choice is split in two: "3" is sent as reviewFlag "2" with
// airspaceRefuseReason "2". cloud-order-3 is submitted with an empty choice, yet goes out with
// reviewResults "1" and permitMode "1", and without the opinion that was typed.
test.each<[AuditParams['kind'], Paper, string, string, object]>([
  [
    'cityAirspace',
    { id: 'airspace-1', status: '7' },
    '2',
    'tjUavPlanReview',
    { id: 'airspace-1', reviewFlag: '2', auditOpinion: typed, status: '7' },
  ],
  [
    'cityOrder',
    { id: 'order-1', status: '01' },
    '02',
    'tjUavPlanWorkTicketReview',
    { id: 'order-1', reviewResults: '02', auditOpinion: typed, status: '01' },
  ],
  [
    'airspace',
    { planId: 'Day-1' },
    '3',
    'dayPlanReviewSubmit',
    { id: 'Day-1', reviewFlag: '2', airspaceRefuseReason: '2', auditOpinion, status: '1', createBy: me },
  ],
  [
    'airspace',
    { planId: 'Day-1' },
    '1',
    'dayPlanReviewSubmit',
    { id: 'Day-1', reviewFlag: '1', airspaceRefuseReason: '4', auditOpinion, status: '1', createBy: me },
  ],
  [
    'year',
    { planId: 'Year-1' },
    '1',
    'planYearAudit',
    { id: 'Year-1', reviewFlag: '1', auditOpinion, status: '1', createBy: me },
  ],
  [
    'month',
    { planId: 'Month-1' },
    '2',
    'planMonthAudit',
    { id: 'Month-1', reviewFlag: '2', auditOpinion, status: '1', auditUser: me },
  ],
  [
    'week',
    { planId: 'Week-1' },
    '1',
    'planWeekAudit',
    { planTaskId: 'Week-1', reviewResults: '1', auditOpinion, createBy: me },
  ],
  [
    'order',
    { planId: 'cloud-order-1' },
    '2',
    'planWorkTaskAudit',
    { planTaskId: 'cloud-order-1', reviewResults: '2', reviewFlag: '2', auditOpinion, createBy: me },
  ],
  [
    'order',
    { planId: 'cloud-order-3' },
    '',
    'planWorkTaskAudit',
    { planTaskId: 'cloud-order-3', reviewResults: '1', permitMode: '1', createBy: me },
  ],
  [
    'yearChange',
    { planId: 'YearPlanChange-1', createBy: 'u-x' },
    '1',
    'planYearPlanChangeAudit',
    {
      id: 'YearPlanChange-1',
      reviewResults: '1',
      auditOpinion,
      createBy: 'u-x',
      reviewUser: me,
      status: '1',
      changeStartDateStr: day,
      changeEndDateStr: day,
      yearId: 'year-now',
    },
  ],
  [
    'monthChange',
    { planId: 'MonthPlanChange-1' },
    '2',
    'planMonthPlanChangeAudit',
    {
      planTaskId: 'MonthPlanChange-1',
      reviewResults: '2',
      reviewFlag: '2',
      auditOpinion,
      createBy: me,
      status: '1',
      planType: '2',
    },
  ],
  [
    'orderChange',
    { planId: 'change-cloud-order-6' },
    '1',
    'planWorkTaskChangeAudit',
    { id: 'change-cloud-order-6', reviewResults: '1', auditOpinion, createBy: me, updateBy: me, currentPeople: me },
  ],
])('%s of %o decided by %s goes to %s', async (kind, item, choice, name, sent) => {
  await (await open(kind, item)).decide(choice, typed)
  const city = kind.startsWith('city')
  // `toEqual` ignores members that are undefined, but a further member with a value fails the
  // case.
  expect(asked(`POST ${city ? '/mouthPlanReview' : '/plantask/app/backLogNew'}/${name}`)).toEqual(sent)
  expect(toasts()).toEqual(['审核成功'])
  expect(shownScreen()?.name).toEqual(city ? 'dshwjlistDangerRecord' : 'backLog')
})

// The choice is asked for first, then the reason for a refusal. The code for a refusal differs by
// kind: "2" for a year plan or a city airspace, "02" for a city order, and "4" is one of those for
// a cloud airspace.
test.each<[AuditParams['kind'], Paper, string, string]>([
  ['year', { planId: 'Year-1' }, '', '请选择审核结果！'],
  ['year', { planId: 'Year-1' }, '2', '请输入审核意见！'],
  ['airspace', { planId: 'Day-1' }, '4', '请输入审核意见！'],
  ['cityAirspace', { id: 'airspace-1' }, '2', '请输入审核意见！'],
  ['cityOrder', { id: 'order-1' }, '02', '请输入审核意见！'],
])('%s of %o with the choice "%s" and no opinion says %s', async (kind, item, choice, told) => {
  await (await open(kind, item)).decide(choice)
  expect(feedback.overlays.at(-1)?.text).toEqual(told)
  // The message alone would not do: the paper must not have been sent either.
  expect(posts()).toEqual([])
})

// An order passes through several steps, so the same choice sent twice could pass the review and
// then grant the permit as well.
test.each<[AuditParams['kind'], Paper, string]>([
  ['order', { planId: 'cloud-order-1' }, 'POST /plantask/app/backLogNew/planWorkTaskAudit'],
  ['cityOrder', { id: 'order-1', status: '01' }, 'POST /mouthPlanReview/tjUavPlanWorkTicketReview'],
])('%s: a decision whose answer got lost does not decide the next step too', async (kind, item, key) => {
  const { decide } = await open(kind, item)
  const choice = kind === 'order' ? '1' : '01'
  // Kept before it is replaced below, both to be called from the replacement and to be put back.
  const server = (kind === 'order' ? client.cloudAnswers : client.answers)[key]
  // The real handler runs, so the order does move on; only its answer is swapped for silence.
  answer(key, (...call) => (server(...call), silence()))
  await decide(choice).catch(() => {})
  // Put back before the second try, so that a repeated request would succeed and be noticed.
  answer(key, server)
  await settled(decide(choice))
  // the servers do not say whose it was
  expect(await tapQuestion('确定')).toBe('该记录已进入下一步，请核对是否为您提交的“通过”。')
  // One request in all: the second `decide` found the order in its next step and stopped there.
  expect(askedAll(key)).toHaveLength(1)
  expect(toasts()).not.toContain('审核成功')
  expect(shownScreen()?.name).toBe(kind === 'order' ? 'backLog' : 'dshwjlistDangerRecord')
})

// Here the user insists that the review failed although it arrived. The to-do list fails as well
// at first, so the form cannot find out by itself and has to ask.
test('a review that is sent once more, though it has arrived, does not permit the order', async () => {
  const [key, toDos] = [
    'POST /plantask/app/backLogNew/planWorkTaskAudit',
    'GET /plantask/app/backLogNew/findBackLogList',
  ]
  signIn('liuyang')
  const { form, submit } = await opened(() => auditCtrl({ kind: 'order', item: { planId: 'cloud-order-1' } }))
  form.choice = '1'
  loseAnswers(key)
  const listed = client.cloudAnswers[toDos]
  // Fails only once something has been posted, so that the form can still load when it is opened.
  answer(toDos, (...call) => (posts().length ? failure() : listed(...call)))
  await settled(submit().catch(() => {}))
  halfAMinutePasses()
  await tapSheet('再查一次')
  // by now the cloud can say what he could not know
  answer(toDos, listed)
  // Even on the user's word the paper is read again before sending, and now the list answers: the
  // question appears and the count of requests stays at one.
  await tapSheet('没有成功，再次提交')
  expect(question()?.text).toBe('该记录已进入下一步，请核对是否为您提交的“通过”。')
  expect(askedAll(key)).toHaveLength(1)
})

// A detail that is refused proves nothing about the decision, so the user is offered the three
// ways on instead of being told that it went through.
test('a paper whose detail is refused after a lost answer does not pass for decided', async () => {
  const { decide } = await open('year', { planId: 'Year-1' })
  answer('POST /plantask/app/backLogNew/planYearAudit', failure)
  await decide('1').catch(() => {})
  answer('GET /plantask/app/backLogNew/getYearDetail', () => ({ status: '1' }))
  await settled(decide('1'))
  expect(sheet()).toEqual(['没有成功，再次提交', '已经成功', '先做别的'])
})

// The item travels whole inside a list. No opinion is given with the "2", and unlike the kinds in
// the table of messages above, this one is sent all the same.
test('a plan change of the city is a batch of one', async () => {
  const item = plans(client.world).change[1]
  await (await open('cityChange', item)).decide('2')
  expect(askedAll('POST /mouthPlanReview/plChangeMouthReview')[0].json).toEqual({
    whChangeList: [item],
    reviewResults: '2',
  })
})

// The choices follow the step that the order has reached: at the permit, granting it is the only
// one left.
test('an order that waits for its permit cannot be returned', async () => {
  const { choices } = await open('order', { planId: 'cloud-order-3' })
  expect(choices.value.map(({ label }) => label)).toEqual(['许可'])
})

// The status changes after `open`, so the form still shows the earlier step. Submitting reads the
// order again, finds the new status and sends nothing.
test('an order that a colleague has reviewed meanwhile is not permitted unseen', async () => {
  const { decide } = await open('order', { planId: 'cloud-order-1' })
  orderOf(client.world, true, 'cloud-order-1')!.status = '03'
  await settled(decide('1'))
  expect(question()?.text).toBe('该记录已进入下一步，您的提交未被采用。')
  expect(posts()).toEqual([])
})

test('who is refused because a colleague was quicker goes back to what still waits for him', async () => {
  const { decide } = await open('order', { planId: 'cloud-order-1' })
  // The order moves on inside the answer itself. A check made before sending therefore finds
  // nothing amiss, and the server's refusal is the first sign of the colleague.
  answer('POST /plantask/app/backLogNew/planWorkTaskAudit', () => {
    orderOf(client.world, true, 'cloud-order-1')!.status = '04'
    return { status: '1', flag: '该记录已被处理' }
  })
  await decide('1')
  expect([toasts(), shownScreen()?.name]).toEqual([['该记录已被处理'], 'backLog'])
})

// The counterpart of the test before: the paper has not moved on, so the refusal leaves the form
// open with its choice. That the server was asked at all shows that a single blank satisfies the
// demand for an opinion.
test('a refused decision stays as it was, and says why; a blank is an opinion', async () => {
  const { decide, form } = await open('week', { planId: 'Week-1' })
  answer('POST /plantask/app/backLogNew/planWeekAudit', () => ({ status: '1', flag: '无权审核' }))
  await decide('2', ' ')
  expect(toasts()).toEqual(['无权审核'])
  expect(shownScreen()?.name).toBe('newYearDetail')
  expect(form.choice).toBe('2')
})

// The list offers one airspace, and no detail exists for "gone". The month plan is not sent, nor
// is the airspace opened without its `id`; with the `id` it goes out, taking "entry" and the
// status "2" from the list's entry.
test('when the detail cannot be loaded, only an airspace can still be decided', async () => {
  const airspace = { planId: 'gone', id: 'entry', status: '2' }
  answer('GET /plantask/app/backLogNew/findBackLogList', () => ({ status: '1', t: { dayPlanList: [airspace] } }))
  await (await open('month', { planId: 'gone', id: 'entry' })).decide('1')
  await (await open('airspace', { planId: 'gone', status: '2' })).decide('1')
  expect(posts()).toEqual([])
  await (await open('airspace', airspace)).decide('1')
  expect(posts()).toMatchObject([{ params: { id: 'entry', status: '2' } }])
})

// The papers are functions because `client.world` has to be read when a case runs, not when the
// table is built.
test.each<[AuditParams['kind'], () => Paper, (world: typeof client.world) => object]>([
  ['cityOrder', () => ({ id: 'order-1', status: '01' }), world => orderOf(world, false, 'order-1')!],
  ['order', () => ({ planId: 'cloud-order-1' }), world => orderOf(world, true, 'cloud-order-1')!],
  ['cityMonth', () => ({ ...plans(client.world).month[0] }), world => plans(world).month[0]],
])('%s: what was returned and corrected since is read before it is decided on', async (kind, item, stored) => {
  signIn('sunhao')
  const { decide, detail } = await open(kind, item())
  // Alters the stored paper behind the open form, leaving its status alone, so only the content
  // tells that it changed.
  Object.assign(stored(client.world), { workContent: '031-060号杆塔通道巡视' })
  const choice = kind === 'cityOrder' ? '01' : '1'
  // The first try sends nothing and loads the new text into `detail`; the same choice made again,
  // now with that text on view, is sent.
  await decide(choice)
  expect(await tapQuestion('确定')).toBe('该记录刚被修改，请核对后重新提交')
  expect(detail.value.workContent).toBe('031-060号杆塔通道巡视')
  expect(posts()).toEqual([])
  await decide(choice)
  expect(posts()).toHaveLength(1)
  expect(toasts()).toEqual(['审核成功'])
})

test('a plan that a colleague has passed is not published by who still reviews it', async () => {
  signIn('sunhao')
  // The spread makes a copy, so raising the stored plan to "8" on the next line does not alter the
  // paper that was opened.
  const { decide } = await open('cityMonth', { ...plans(client.world).month[0] })
  plans(client.world).month[0].status = '8'
  await settled(decide('1'))
  expect(question()?.text).toBe('该记录已进入下一步，您的提交未被采用。')
  expect(posts()).toEqual([])
})

// What was written is kept for the paper as it stood: it returns while the paper is unchanged and
// is dropped once the content differs.
test.each<[AuditParams['kind'], string, () => Paper, () => object]>([
  [
    'cityOrder',
    'uavPlanWorkTicketReviewList',
    () => asOrder(orderOf(client.world, false, 'order-1')!),
    () => orderOf(client.world, false, 'order-1')!,
  ],
  [
    'order',
    'newWorkTaskDetail',
    () => ({ planId: 'cloud-order-1' }),
    () => orderOf(client.world, true, 'cloud-order-1')!,
  ],
])('%s: the reason for a return does not come back under the corrected paper', async (kind, state, listed, stored) => {
  // Ends the client and opens the same paper afresh, so whatever the form then holds was stored
  // and not merely left in memory.
  const reopened = async () => {
    endClient()
    const item = listed()
    const as = kind === 'cityOrder' ? 'sunhao' : 'liuyang'
    const params = { item }
    const open = () => auditCtrl({ kind, item })
    return (await openForm({ as, state: state as StateName, params, open, fill() {}, entered() {} })).ctrl.form
  }
  Object.assign(await reopened(), { choice: '2', auditOpinion: '缺少风速' })
  // Lets pending work finish before `reopened` ends the client.
  await settled()
  expect(await reopened()).toMatchObject({ choice: '2', auditOpinion: '缺少风速' })
  Object.assign(stored(), { fxxjAqcs: '风力大于5级停止作业，现场测风' })
  expect(await reopened()).toMatchObject({ choice: '', auditOpinion: '' })
})

// What was written must be found by what the list's entry alone provides, since the detail stays
// silent at the second opening.
test('what was written about an airspace is there again, though its detail does not come this time', async () => {
  const params = { item: { id: 'airspace-1', status: '7' } }
  const open = () => auditCtrl({ kind: 'cityAirspace', ...params })
  const reopened = async () => {
    endClient()
    const state = 'uavPlanReviewList'
    return (await openForm({ as: 'sunhao', state, params, open, fill() {}, entered() {} })).ctrl.form
  }
  Object.assign(await reopened(), { choice: '2', auditOpinion: '时段冲突' })
  await settled()
  // Set after the first opening, which still had its detail; the text was therefore written with
  // the detail and is restored without it.
  answer('GET /mouthPlanReview/findAppUavPlanReviewDetail', silence)
  expect(await reopened()).toMatchObject({ choice: '2', auditOpinion: '时段冲突' })
})

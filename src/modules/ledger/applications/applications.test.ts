/*
 * Takes changes to the ledger through their whole life: a form or a stop submits an application,
 * an approver accepts or rejects it, and its applicant withdraws it or sends it again. The tests
 * act through the controllers and read the screens, questions and requests that result.
 * `client.world` holds the state of the demo server; calling `server` directly on it lets another
 * person act in between without changing who is signed in. Several tests cut off or replace an
 * answer with `loseAnswers` or `answer`, and later call `answer` with the route alone to have it
 * answered normally again.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
} from '../../../../test/client'
import { endClient, open } from '../../../../test/forms'
import { recordIn } from '../../../../test/roads'
import { labels, tapButton } from '../../../../test/lists'
import { answers as server, ledgers, saveRecord } from '../../../../demo/ledger/applications'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import { type Field, itemsOf, shownText } from '@/kit/form'
import { enterInto } from '@/kit/form/entries'
import { equipmentFormCtrl } from '../equipment/equipmentForm'
import { towerTaiZhangFormCtrl } from '../towers/towerTaiZhangForm'
import { listTypes, merge, mode, type Mode, valuesOf } from './changes'
import { dsjTzApplyListCtrl } from './dsjTzApplyList'
import { type Application, ledgerChanges } from './flow'
import { applicationReview, type LedgerFormParams } from './review'

beforeEach(() => void signIn('liuyang'))

/**
 * Answers the popup opened last, which has to be the choice of approvers. A name that is not among
 * its rows is passed over silently, so a misspelt one picks nobody.
 */
async function pickPeople(...names: string[]) {
  const { props, done } = feedback.popups.at(-1)!
  await settled(done(props.rows.filter((row: { name: string }) => names.includes(row.name))))
}
/** Opens the form that the last screen led to. */
async function openForm(params = shownScreen()!.params as LedgerFormParams) {
  // This is the conductor's form whatever the last screen was; tests on towers open
  // `towerTaiZhangFormCtrl` themselves.
  const form = openScreen(() => equipmentFormCtrl('Daoxian', params))
  await settled()
  return form
}
async function openList(type: string) {
  // The controller takes no argument: the context tells it which list to show, and so is set
  // first.
  context.tzListType = type
  const ctrl = await opened(dsjTzApplyListCtrl)
  return ctrl
}
const conductorId = 'dsjDaoxian-l-tq-001'

// Three rounds on one application: Li Wei submits, Sun Hao rejects it with a reason and a
// signature, Li Wei corrects and resubmits it, and Sun Hao accepts.
test('a change goes to its approver, comes back, goes again under its name, and changes the ledger', async () => {
  signIn('liwei')
  const { ctrl: form } = await openForm({ item_detail: { id: conductorId, lineId: 'l-tq', show: mode.modify } })
  enterInto(form.record, { sbxh: '新型号' })
  await settled(form.saveSh())
  await pickPeople('孙浩')
  expect(asked('POST /common/chooseUser')).toMatchObject({ roleEnnames: 'yjzjsy,yjzfzr,yjzr', userId: 'u-liwei' })
  expect(question()?.text).toBe('提交成功')

  signIn('sunhao')
  let toDecide = await openList(listTypes.toDecide)
  await toDecide.open(toDecide.list.rows[0])
  expect(shownScreen()?.name).toBe('DaoxianForm')
  const { ctrl: shown } = await openForm()
  // The approver sees both sides: the record keeps the old value, and the new one stands apart in
  // `proposed`.
  expect(shown.record.sbxh).toBe('JL/G1A-400/35')
  expect(shown.proposed).toEqual({ sbxh: '新型号' })
  expect(shown.readonly).toBe(true)
  expect(shown.saves).toBe(false)
  expect(shown.submits).toBe(false)
  expect(shown.review.decides).toBe(true)
  const saved = () => askedAll('POST /dsjTzApply/save').length
  // Li Wei's submission has been counted already, so the rejections are measured against this
  // number.
  const before = saved()
  await shown.review.decide('驳回')
  shown.review.opinion.infoFlowRemark = '型号写全'
  // The reason is there now, so this attempt gets as far as the question for the signature.
  await settled(shown.review.decide('驳回'))
  // first the reason was missing, then the signature
  expect(saved()).toEqual(before)
  expect(question()?.title).toBe('签名不能为空！')
  await tapQuestion('确定')
  expect(shownScreen()).toMatchObject({ name: 'sign', params: { item: { title: '线路台账审批签名' } } })
  // The signature screen hands its picture back through the `answer` parameter, and the review
  // puts it beside the reason already typed.
  await settled(shownScreen()!.params.answer('/sign/1.png'))
  expect(shown.review.opinion).toEqual({ infoFlowRemark: '型号写全', infoFlowImagePath: '/sign/1.png' })
  await shown.review.decide('驳回')
  expect(saved()).toBe(before + 1)

  signIn('liwei')
  const own = await openList(listTypes.own)
  expect(labels(own.actions(own.rows[0]))).toEqual(['重新提交', '删除'])
  await tapButton(own.actions(own.rows[0]), '重新提交')
  const { ctrl: again } = await openForm()
  // For the applicant the proposal is in the record itself, where he can go on editing it, and
  // nothing is left in `proposed`.
  expect(again.record.sbxh).toBe('新型号')
  expect(again.proposed).toEqual({})
  expect(again.saves).toBe(false)
  enterInto(again.record, { sbxh: 'JL/G1A-630/45' })
  await settled(again.saveSh())
  await pickPeople('孙浩', '刘洋')
  const sent = askedAll('POST /dsjTzApply/save').at(-1)!.json
  // The id is that of the returned application: it is sent again, not made a second time. Both
  // approvers travel in one string, joined by a comma.
  expect(sent).toMatchObject({ id: own.list.rows[0].id, userIds: 'u-sunhao,u-liuyang' })

  signIn('sunhao')
  toDecide = await openList(listTypes.toDecide)
  await toDecide.open(toDecide.list.rows[0])
  const { ctrl: second } = await openForm()
  // With a stored signature the decision goes out at once, without the question of the first
  // round.
  answer('POST /flowSign/getSignPath', () => ({ flag: '/sign/stored.png' }))
  await second.review.decide('同意')
  expect(askedAll('POST /dsjTzApply/save').at(-1)!.json.infoFlowImagePath).toBe('/sign/stored.png')
  // Read from the ledger, not from the application: the value of the second submission has
  // arrived, not the rejected one.
  const ledger = await openForm({ item_detail: { id: conductorId, show: mode.view } })
  expect(ledger.ctrl.record.sbxh).toBe('JL/G1A-630/45')
})

test('an application without signal waits in its form', async () => {
  const item_detail = { id: conductorId, lineId: 'l-tq', show: mode.modify }
  const { ctrl, leave } = await openForm({ item_detail })
  enterInto(ctrl.record, { sbxh: '新型号' })
  client.network = 'none'
  // Submitting fails without a network, before any approver is asked for, and the sheet then
  // offers to do something else first.
  await ctrl.saveSh().catch(() => {})
  await tapSheet('先做别的')
  leave()
  client.network = 'wifi'
  // The form was left and is opened anew on the same record, so the value comes from what was
  // kept, not from the old controller.
  expect((await openForm({ item_detail })).ctrl.record.sbxh).toBe('新型号')
})

// A replacement is a new record: the id it was proposed with is emptied, and the conductor it
// replaces, named by `applyId`, becomes `beforeId`. Keeping 'x' as the id would make it look like
// a change to an existing record.
test.each([
  [mode.add, '', { name: '新装', lineId: 'l-tq' }, { name: '新装' }],
  [mode.replace, conductorId, { name: '换装', id: 'x' }, { name: '换装', id: '', beforeId: conductorId }],
])('operation %s opens the form with what is proposed', async (operateType, applyId, after, record) => {
  signIn()
  const list = await openList(listTypes.own)
  const application = { operateType, applyId, applyTypeName: '导线', hzdJson: JSON.stringify(after) }
  // The request for the application's details gets no answer, so the form has to open with what
  // the row of the list holds.
  answer('POST /dsjTzApply/form', silence)
  await tapButton(list.actions(application), '重新提交')
  const { ctrl } = await openForm()
  expect(ctrl.record).toMatchObject(record)
  // The application travels along with the form's parameters but is not part of the record.
  expect(ctrl.record).not.toHaveProperty('dsjTzApply')
})

test('the list names a new tower as its applicant has put it right', async () => {
  signIn()
  const list = await openList(listTypes.toDecide)
  // The application is still named after tower 060, while its proposal now says 061. For an added
  // tower the proposal gives the name.
  const application = {
    lineName: '220kV泉东线',
    sbName: '060号杆塔',
    hzdJson: JSON.stringify({ towerName: '061号杆塔' }),
  }
  const named = (operateType: Mode) => list.look({ ...application, operateType }).lines?.at(0)
  expect(named(mode.add)).toBe('220kV泉东线 · 061号杆塔')
  // a record that is there has its own name until the change is accepted
  expect(named(mode.modify)).toBe('220kV泉东线 · 060号杆塔')
})

test('a proposal that cannot be read leaves the others on the list', async () => {
  const list = await openList(listTypes.toDecide)
  // The text breaks off before its closing quote and cannot be parsed. The row then falls back on
  // `sbName`, where an exception would have stopped the list from being drawn.
  const cutOff = { operateType: mode.add, lineName: '220kV泉东线', sbName: '060号杆塔', hzdJson: '{"towerName":"061' }
  expect(list.look(cutOff).lines?.at(0)).toBe('220kV泉东线 · 060号杆塔')
})

test('a proposal writes into its record, and into no other object', () => {
  const record = {}
  // JSON.parse makes `__proto__` an ordinary key of its result. A merge that followed it into the
  // record would write on Object.prototype, and so into every plain object.
  merge(record, valuesOf('{"sbxh":"新型号","__proto__":{"innerHTML":"<img>"}}'))
  // The outcome is noted and the prototype cleared before the expectation, so that a failure here
  // does not spill over into other tests.
  const isEverywhere = Reflect.has({}, 'innerHTML')
  Reflect.deleteProperty(Object.prototype, 'innerHTML')
  expect(isEverywhere).toBe(false)
  expect(record).toEqual({ sbxh: '新型号' })
})

// Vue unwraps an object marked `__v_isRef` and would hand out its `value`, here an empty object,
// instead of the proposed fields. An object whose `toString` is not a function throws as soon as
// it is turned into text.
test.each([
  ['Vue takes for a ref', '{"dsjTower":{"pmsId":"P9","__v_isRef":true,"value":{}}}'],
  ['cannot be written', '{"dsjTower":{"pmsId":"P9","isHx":{"toString":0}}}'],
])('a proposed value that %s hides none of the changes from the approver', async (_, hzdJson) => {
  const list = await openList(listTypes.toDecide)
  await list.open({ ...list.list.rows[0], hzdJson })
  const { proposed } = await opened(() => towerTaiZhangFormCtrl(shownScreen()!.params as LedgerFormParams))
  // `join` turns each value into text, so this also fails if one of them cannot be written.
  expect(Object.values(proposed.dsjTower!).join()).toMatch(/^P9/)
})

test('an approver reads in the ledger whose change it is', async () => {
  const list = await openList(listTypes.toDecide)
  // `qzdJson` holds the values from before the change as the application tells them. It names
  // tower 012, but the change is to the one that the ledger calls 009, and that is what the
  // approver has to read.
  await list.open({ ...list.list.rows[0], qzdJson: '{"towerNo":"012","nominalHeight":"36"}' })
  const { record } = await opened(() => towerTaiZhangFormCtrl(shownScreen()!.params as LedgerFormParams))
  expect(record).toMatchObject({ towerNo: '009', nominalHeight: '36' })
})

test('an approver reads what a code means, not what the applicant calls it', async () => {
  const list = await openList(listTypes.toDecide)
  // The code and the text sent beside it contradict each other. What is shown has to come from the
  // list of choices, where code 3 reads 用户.
  await list.open({ ...list.list.rows[0], hzdJson: '{"assetProp":"3","zcxz":"国家电网公司"}' })
  const { sections, proposed } = await opened(() => towerTaiZhangFormCtrl(shownScreen()!.params as LedgerFormParams))
  const field = sections.value.flatMap(({ fields }): readonly Field<any>[] => fields).find(one => one.labelKey)!
  expect(shownText(field, proposed, await itemsOf(field))).toBe('用户')
})

test('only a running application keeps a record from being stopped, and the approvers are asked for once', async () => {
  signIn()
  // A stop needs no form, so the controller that submits changes is opened by itself.
  const { ctrl } = openScreen(ledgerChanges)
  const stop = async () => {
    await settled(ctrl.stop('/dsjDaoxian/checkUpdate', { id: conductorId }))
  }
  answer('POST /dsjTzApply/checkStatus', () => ({ status: 1 }))
  await stop()
  expect(question()?.text).toBe('该设备停运或更换申请中，不能进行停运或更换操作')
  expect(asked('POST /dsjDaoxian/checkUpdate')).toBeUndefined()

  // No answer about the status is not the same as a running application: the stop goes on to its
  // next check.
  answer('POST /dsjTzApply/checkStatus', silence)
  // A status that the client does not know ends in the general error, not in a success.
  answer('POST /dsjTzApply/save', () => ({ status: '9', flag: 'x' }))
  await stop()
  expect(askedAll('POST /dsjDaoxian/checkUpdate').at(-1)?.json.show).toBe('4')
  await pickPeople('孙浩')
  expect(question()?.text).toBe('系统错误，请联系管理员')
  await stop()
  // On the second attempt the people come from the first one, with the earlier choice already
  // marked, so no second request is sent for them.
  expect(feedback.popups.at(-1)?.props.chosen).toMatchObject([{ name: '孙浩' }])
  expect(askedAll('POST /common/chooseUser')).toHaveLength(1)
})

test.each([
  [
    'tower',
    'POST /towerTaiZhang/towerFormForTaiZhang',
    () => towerTaiZhangFormCtrl({ item_detail: { id: 'l-qd-004', lineId: 'l-qd', show: mode.modify } }),
  ],
  [
    'conductor',
    'POST /dsjDaoxian/formForDsjDaoxian',
    () => equipmentFormCtrl('Daoxian', { item_detail: { id: conductorId, lineId: 'l-tq', show: mode.modify } }),
  ],
])('a %s is read again behind an overlay, and the user is told when it has gone', async (_, form, open) => {
  signIn()
  const ctrl = await opened<{ saveSh(): unknown }>(open)
  // `arrive` is replaced by the function that completes the held answer, which lets the test look
  // at the screen while the record is being read.
  let arrive = (_answer: object) => {}
  answer(form, () => new Promise(resolve => (arrive = resolve)))
  await settled(ctrl.saveSh())
  // without it the user could go on to another screen, where the approvers would then be asked for
  expect(feedback.overlays).toHaveLength(1)
  // The answer succeeds but brings an empty record, which is how the form learns that the
  // equipment has gone.
  await settled(arrive({ status: '0', t: {} }))
  expect(feedback.overlays).toEqual([])
  expect(question()?.text).toMatch(/^该(杆塔|导线)已不在台账中，无法提交$/)
})

/** The approver decides on whatever waits for him. */
function decideAll(comment: '同意' | '驳回') {
  // Sun Hao acts on the demo server directly, so the signed-in user stays the same and his saves
  // do not count among the requests that the tests check.
  const call = (request: string, json?: object) =>
    server[request]({ listType: listTypes.toDecide }, client.world, {
      json,
      user: client.world.person('u-sunhao'),
    } as never)
  const { t } = call('POST /dsjTzApply/list') as { t: { list: Application[] } }
  for (const one of t.list) call('POST /dsjTzApply/save', { ...one, comment, infoFlowImagePath: '/sign/1.png' })
}
test.each([
  ['not been decided', () => {}, '提交成功'],
  ['been accepted', () => decideAll('同意'), '提交成功'],
  ['been rejected', () => decideAll('驳回'), '上次提交已收到，但已被退回'],
])('an application whose answer got lost is not made twice, where it has %s', async (_, meanwhile, told) => {
  signIn('liwei')
  const { ctrl: form } = await openForm({ item_detail: { lineId: 'l-tq', show: mode.add } })
  Object.assign(form.record, { name: '新装', startTowerNo: '001', endTowerNo: '002' })
  const save = 'POST /dsjTzApply/save'
  // The server takes the application, but the client sees a failure and cannot know that it
  // arrived.
  loseAnswers(save, failure)
  await settled(form.saveSh().catch(() => {}))
  await pickPeople('孙浩')
  answer(save)
  meanwhile()
  await tapSheet('再查一次')
  // The check finds an application that fits and asks whether it is the one meant; sending again
  // remains a choice, as does leaving it for later.
  expect(sheet()).toEqual([expect.stringMatching(/^是：新装/), '不是，再次提交', '先做别的'])
  await tapSheet(sheet()![0])
  expect(question()?.text).toContain(told)
  // The one request is the first, whose answer got lost: confirming the match sends nothing.
  expect(askedAll(save).length).toBe(1)
})

test('an application that came back and went again without an answer is not reopened once it has passed', async () => {
  signIn('liwei')
  const { ctrl } = openScreen(ledgerChanges)
  const stop = { applyId: conductorId, applyTypeName: '导线', operateType: mode.stop, hzdJson: '{}' }
  await settled(ctrl.submit(stop))
  await pickPeople('孙浩')
  decideAll('驳回')
  // This row is read after the rejection and used for both later submissions, so it knows nothing
  // of the acceptance in between.
  const [application] = (await openList(listTypes.own)).list.rows
  const save = 'POST /dsjTzApply/save'
  loseAnswers(save)
  await settled(ctrl.submit(application).catch(() => {}))
  await pickPeople('孙浩')
  answer(save)
  decideAll('同意')
  // Sending the row as it stands would put an accepted application back into approval.
  await settled(ctrl.submit(application))
  await pickPeople('孙浩')
  // The two saves are the first submission and the one without an answer; the third attempt ends
  // before it saves.
  expect(askedAll(save)).toHaveLength(2)
  expect((await openList(listTypes.own)).list.rows[0].applyState).toBe('2')
})

test('an application that was rejected again, before its answer came, does not go out unread', async () => {
  signIn('liwei')
  const { ctrl: first } = await openForm({ item_detail: { id: conductorId, lineId: 'l-tq', show: mode.modify } })
  enterInto(first.record, { sbxh: '新型号' })
  await settled(first.saveSh())
  await pickPeople('孙浩')
  decideAll('驳回')
  const own = await openList(listTypes.own)
  await tapButton(own.actions(own.rows[0]), '重新提交')
  const { ctrl: form } = await openForm()
  const save = 'POST /dsjTzApply/save'
  loseAnswers(save)
  await settled(form.saveSh().catch(() => {}))
  await pickPeople('孙浩')
  answer(save)
  // The second submission did arrive and was rejected as well. Li Wei has not read that yet, so
  // the check must neither report a success nor send the same content a third time.
  decideAll('驳回')
  await tapSheet('再查一次')
  expect(question()?.text).toContain('已被退回')
  expect(askedAll(save)).toHaveLength(2)
})

/** The review that the last screen led to, signed. */
function signedReview() {
  // Just the review is opened, not the form around it. The signature is filled in beforehand, so
  // `decide` does not stop to ask for one.
  const { item_detail } = shownScreen()!.params as LedgerFormParams
  const { ctrl } = openScreen(() => applicationReview(item_detail, listTypes.toDecide))
  ctrl.opinion.infoFlowImagePath = '/sign/1.png'
  return ctrl
}

test('a decision whose answer got lost is taken once, and the form then closes', async () => {
  const list = await openList(listTypes.toDecide)
  // The list has to be on the stack of screens, as it is where the form returns to when it closes.
  goto('dsjTzApplyList')
  await list.open(list.list.rows[0])
  const form = signedReview()
  const save = 'POST /dsjTzApply/save'
  loseAnswers(save)
  await form.decide('同意').catch(() => {})
  // While the outcome is unknown the form stays open, so that the approver can decide again.
  expect(shownScreen()?.name).toBe('towerTaiZhangForm')
  answer(save)
  // The second attempt finds the decision already taken: it reports success and closes the form
  // without another save.
  await settled(form.decide('同意'))
  expect(question()?.text).toBe('提交成功')
  expect(askedAll(save).length).toBe(1)
  expect(shownScreen()?.name).toBe('dsjTzApplyList')
})

test('a decision can be sent again after a lost answer, though the form had opened without the passed steps', async () => {
  const list = await openList(listTypes.toDecide)
  // Without this answer the review has no passed steps to compare with when it later looks whether
  // the first decision arrived.
  answer('POST /dsjTzApply/form', silence)
  await list.open(list.list.rows[0])
  answer('POST /dsjTzApply/form')
  const form = signedReview()
  // Unlike a lost answer, this failure replaces the save: the decision has not been taken, so the
  // next attempt has to send it.
  answer('POST /dsjTzApply/save', failure)
  await form.decide('同意').catch(() => {})
  answer('POST /dsjTzApply/save')
  await settled(form.decide('同意'))
  expect(question()?.text).toBe('提交成功')
})

test.each([
  ['waits again', '该记录已撤回或退回，您的提交未被采用。'],
  ['was then decided by a colleague', '该记录已由孙浩处理，您的提交未被采用。'],
])('an application that its applicant has corrected, and that %s, is not decided unseen', async (since, text) => {
  const list = await openList(listTypes.toDecide)
  const [application] = list.list.rows
  await list.open(application)
  const form = signedReview()
  const [save, user] = ['POST /dsjTzApply/save', client.world.person('u-wangfang')]
  // The applicant withdraws and resubmits while the review is open. The application keeps its id
  // but now proposes a height of 42, which this approver has not seen.
  void server['POST /dsjTzApply/backTask']({ id: application.id! }, client.world, { user } as never)
  const json = { ...application, hzdJson: '{"nominalHeight":"42"}' }
  void server[save]({}, client.world, { user, json: { ...json, userIds: 'u-liuyang,u-sunhao' } } as never)
  if (since !== 'waits again') {
    const decision = { ...json, comment: '同意', infoFlowImagePath: '/2.png' }
    void server[save]({}, client.world, { user: client.world.person('u-sunhao'), json: decision } as never)
  }
  await settled(form.decide('同意'))
  expect(question()?.text).toBe(text)
  // The change is noticed before the decision is sent, so no save leaves the client.
  expect(askedAll(save)).toEqual([])
})

test.each([
  ['withdrawn', 'u-wangfang', '该记录已撤回或退回，您的提交未被采用。'],
  ['decided', 'u-liuyang', '该记录已进入下一步，您的提交未被采用。'],
])('who opens an application from a list that is older than its being %s is told so', async (how, who, text) => {
  const list = await openList(listTypes.toDecide)
  const [application] = list.list.rows
  const user = client.world.person(who)
  const json = { ...application, comment: '同意', infoFlowImagePath: '/1.png' }
  if (how === 'withdrawn')
    void server['POST /dsjTzApply/backTask']({ id: application.id! }, client.world, { user } as never)
  else void server['POST /dsjTzApply/save']({}, client.world, { user, json } as never)
  // The row still shows the application as waiting, although the server has moved on before the
  // form opens.
  await list.open(application)
  const form = signedReview()
  await settled(form.decide('同意'))
  expect(question()?.text).toBe(text)
})

test('an application that was approved before it could be withdrawn shows that', async () => {
  signIn('wangfang')
  const { list, actions } = await openList(listTypes.own)
  const [json, user] = [
    { ...list.rows[0], comment: '同意', infoFlowImagePath: '/1.png' },
    client.world.person('u-liuyang'),
  ]
  // The approval comes after the list was read, so the row still offers the withdrawal.
  void server['POST /dsjTzApply/save']({}, client.world, { user, json } as never)
  await tapButton(actions(list.rows[0]), '撤回', '确定')
  expect(question()?.text).toBe('该记录刚有变化，请核对后再操作。')
  // The row has been read again: an approved application offers its applicant no action.
  expect(labels(actions(list.rows[0]))).toEqual([])
})

test('an application whose withdrawal got no answer stands as the server has it', async () => {
  signIn('wangfang')
  const { list, actions } = await openList(listTypes.own)
  // A function, because the row has to be looked up again after the list has changed.
  const buttons = () => actions(list.rows[0])
  const back = 'POST /dsjTzApply/backTask'
  loseAnswers(back)
  await tapButton(buttons(), '撤回', '确定')
  // These are the buttons of an application that is back with its applicant, so the withdrawal
  // counts although its answer was lost.
  expect(labels(buttons())).toEqual(['重新提交', '删除'])
})

test('a stop that came back is submitted without a form', async () => {
  signIn()
  const returned = { id: 'a-1', operateType: '4', applyTypeName: '导线', applyState: '3' }
  answer('POST /dsjTzApply/list', () => ({ status: '0', t: { list: [returned], count: 1 } }))
  const list = await openList(listTypes.own)
  // A stop has no values to edit, so resubmitting asks for a confirmation and goes straight to the
  // approvers, without a screen in between.
  await tapButton(list.actions(list.rows[0]), '重新提交')
  expect(await tapQuestion('确定')).toBe('确定发起该停运申请吗？')
  expect(feedback.popups).toHaveLength(1)
  expect(shownScreen()).toBeUndefined()
})

test('nobody decides with the words and the signature of the approver before him', async () => {
  const list = await openList(listTypes.toDecide)
  const before = { infoFlowRemark: '同意', infoFlowImagePath: '/sign/sunhao.png' }
  // The row brings along the remark and signature of the step before, which the form must not take
  // over as this approver's own.
  await list.open({ ...list.list.rows[0], ...before })
  const form = await opened(() => towerTaiZhangFormCtrl(shownScreen()!.params as LedgerFormParams))
  await settled(form.review.decide('同意'))
  expect(question()?.title).toBe('签名不能为空！')
  await tapQuestion('确定')
  await settled(shownScreen()!.params.answer('/sign/liuyang.png'))
  await form.review.decide('同意')
  const sent = askedAll('POST /dsjTzApply/save').map(({ json }) => json)
  // The list has one entry, so the first attempt sent nothing; the save carries an empty remark
  // and the approver's own signature.
  expect(sent).toMatchObject([{ infoFlowRemark: '', infoFlowImagePath: '/sign/liuyang.png' }])
})

test('why an application was rejected does not go out with the next decision on it', async () => {
  const [dsjTzApply] = (await openList(listTypes.toDecide)).list.rows
  async function openDecision(passed: number) {
    // The number of passed steps is what differs between the openings; what the steps contain does
    // not matter here.
    const detail = { show: mode.view, dsjTzApply, histoicFlowList: Array<object>(passed).fill({}) }
    const controller = () => applicationReview(detail, listTypes.toDecide)
    const form = { as: 'liuyang', state: 'dsjTzApplyList' as const, open: controller, fill() {}, entered() {} }
    return (await open(form)).ctrl.opinion
  }
  Object.assign(await openDecision(1), { infoFlowRemark: '请核对高度' })
  await settled()
  // The client ends and starts anew, so the reason can only come back from what was stored.
  endClient()
  expect((await openDecision(1)).infoFlowRemark).toBe('请核对高度')
  endClient()
  // the rejection had arrived without an answer, and the applicant has submitted the same again
  expect((await openDecision(3)).infoFlowRemark).toBe('')
})

test('a value that has changed in the ledger while the approver reads is not overwritten unseen', async () => {
  const list = await openList(listTypes.toDecide)
  await list.open(list.list.rows[0])
  const ctrl = await opened(() => towerTaiZhangFormCtrl(shownScreen()!.params as LedgerFormParams))
  ctrl.review.opinion.infoFlowImagePath = '/sign/1.png'
  // The ledger changes behind the open form, after the approver has read the old height.
  Object.assign(client.world.tower('l-qd-009')!, { nominalHeight: '38' })
  await settled(ctrl.review.decide('同意'))
  expect(question()?.text).toBe('该记录刚被修改（呼称高），请核对后重新提交')
  expect(ctrl.proposed.nominalHeight).toBe('39（台账已变化，现为38）')
  expect(askedAll('POST /dsjTzApply/save')).toEqual([])
  await tapQuestion('确定')
  // The approver has now been shown the present height beside the proposed one, so the same
  // decision goes through.
  await ctrl.review.decide('同意')
  expect(askedAll('POST /dsjTzApply/save')).toHaveLength(1)
})

test('an approver reads where the ledger has changed since the change was applied for', async () => {
  signIn('sunhao')
  // `qzdJson` holds the values before the change and `hzdJson` those after it. The manufacturer
  // `sccj` stands in the first alone: the applicant does not propose to change it.
  const dsjTzApply = {
    operateType: mode.modify,
    qzdJson: JSON.stringify({ sbxh: 'JL/G1A-400/35', sccj: '泉城电力金具厂', fls: 4 }),
    hzdJson: JSON.stringify({ sbxh: 'JL/G1A-720/50', fls: '6' }),
  }
  const params = { item_detail: { id: conductorId, show: mode.view, dsjTzApply }, tzListType: listTypes.toDecide }
  expect((await openForm(params)).ctrl.proposed).toEqual({ sbxh: 'JL/G1A-720/50', fls: '6' })
  // Both values change in the ledger, but just the model gets a remark, because the manufacturer
  // is not part of the proposal.
  Object.assign(recordIn(client.world, conductorId), { sbxh: 'JL/G1A-630/45', sccj: '新厂' })
  const { ctrl } = await openForm(params)
  // The record keeps the value that the applicant started from; the present one stands in the
  // remark.
  expect(ctrl.record.sbxh).toBe('JL/G1A-400/35')
  expect(ctrl.proposed).toEqual({ sbxh: 'JL/G1A-720/50（台账已变化，现为JL/G1A-630/45）', fls: '6' })
})

test('an approver reads that the tower which is to be corrected has been replaced since', async () => {
  const towers = ledgers.find(({ label }) => label === '杆塔')!
  // Saving a tower with a `beforeId` replaces the old one, which goes out of service.
  saveRecord(client.world, towers, { lineId: 'l-qd', towerNo: '009', dsjTower: {}, beforeId: 'l-qd-009' })
  const list = await openList(listTypes.toDecide)
  await list.open(list.list.rows[0])
  const { item_detail, tzListType } = shownScreen()!.params as LedgerFormParams
  const qzdJson = '{"nominalHeight":"36","status":"1","dsjTower":{"sbState":"在运"}}'
  const dsjTzApply = { ...item_detail.dsjTzApply, qzdJson }
  const ctrl = await opened(() => towerTaiZhangFormCtrl({ item_detail: { ...item_detail, dsjTzApply }, tzListType }))
  // The application says that the tower is in service, but its state is read from the ledger.
  expect(ctrl.record.dsjTower.sbState).toBe('停运')
  ctrl.review.opinion.infoFlowImagePath = '/sign/1.png'
  await settled(ctrl.review.decide('同意'))
  expect(await tapQuestion('返回')).toMatch(/^该设备已停运或已被更换/)
  expect(askedAll('POST /dsjTzApply/save')).toEqual([])
})

test('two replacements of one record do not both go into the ledger unseen', async () => {
  signIn('liwei')
  const item_detail = { id: '', beforeId: conductorId, lineId: 'l-tq', show: mode.replace }
  // Both forms are open before either is submitted, so the second cannot know of the first from
  // its own data.
  const [first, second] = [await openForm({ item_detail }), await openForm({ item_detail })]
  const submit = async ({ ctrl }: typeof first, sbxh: string) => {
    enterInto(ctrl.record, { sbxh })
    await settled(ctrl.saveSh())
    await pickPeople('孙浩')
  }
  await submit(first, 'A')
  await submit(second, 'B')
  expect(question()?.text).toBe('该设备停运或更换申请中，不能进行停运或更换操作')
  expect(askedAll('POST /dsjTzApply/save')).toHaveLength(1)

  // the old conductor has gone out of service since the application was made
  signIn('sunhao')
  const toDecide = await openList(listTypes.toDecide)
  await toDecide.open(toDecide.list.rows[0])
  const { ctrl } = await openForm()
  ctrl.review.opinion.infoFlowImagePath = '/sign/1.png'
  const form = 'POST /dsjDaoxian/formForDsjDaoxian'
  // A replacement has no record of its own in the ledger yet; the state that counts is that of the
  // old conductor, in `beforeSb`.
  answer(form, () => ({ status: '0', t: { beforeSb: { id: conductorId, sbState: '停运' } } }))
  await settled(ctrl.review.decide('同意'))
  expect(await tapQuestion('返回')).toMatch(/^原设备已停运或已被更换/)
  // This is still Li Wei's one submission; the decision has not been sent.
  expect(askedAll('POST /dsjTzApply/save')).toHaveLength(1)
})

test('a stop that waits for its approver is not entered twice unseen when the owner has stopped the record at once', async () => {
  signIn('liwei')
  const [save, user] = ['POST /dsjTzApply/save', client.world.person('u-liwei')]
  const stop = { applyId: conductorId, applyTypeName: '导线', operateType: mode.stop, hzdJson: '{"sbState":"停运"}' }
  // The application is made on the server directly, so the expectation of no saves at the end
  // concerns the approver alone.
  void server[save]({}, client.world, { user, json: { ...stop, userIds: 'u-sunhao' } } as never)
  signIn('sunhao')
  const toDecide = await openList(listTypes.toDecide)
  await toDecide.open(toDecide.list.rows[0])
  const { ctrl } = await openForm()
  ctrl.review.opinion.infoFlowImagePath = '/sign/1.png'
  // The record now has the very state that the stop proposes. Old and new no longer differ, yet
  // accepting would enter the stop a second time.
  Object.assign(recordIn(client.world, conductorId), { sbState: '停运' })
  await settled(ctrl.review.decide('同意'))
  expect(await tapQuestion('返回')).toMatch(/^该设备已停运/)
  expect(askedAll(save)).toEqual([])
})

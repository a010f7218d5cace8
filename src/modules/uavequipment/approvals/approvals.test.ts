/*
 * Drives the controllers of the approval screens against a simulated server, whose data is
 * `client.world` and whose single replies `answer` replaces. A decision takes two moves: `pass`
 * checks the form and leads to the signature, and `signOnTop` signs, after which the decision may
 * be sent. The moment of a change matters: what is altered before `opened` belongs to what the
 * approver was shown, and what is altered between opening and signing is news that has to be
 * noticed before anything is saved.
 */
import { expect, test, vi } from 'vitest'
import type { Step } from '../../../../demo/equipment/papers'
import { repairs } from '../../../../demo/equipment/repairs'
import { requisitions } from '../../../../demo/equipment/requisitions'
import {
  answer,
  asked,
  askedAll,
  client,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { drawing, signOnTop } from '../../../../test/signature'
import { goto } from '@/core/screens'
import { approvalCtrl, type ApprovalParams } from './approval'
import { approvalManageCtrl, pendingCtrl } from './lists'

/**
 * Signing in comes first because the controllers read `context.user` while they are being built.
 * The hub is put on the stack because a finished decision returns to it by name.
 */
async function opened<T>(controller: () => T, who = 'sunhao') {
  signIn(who)
  goto('approvalManage')
  const screen = openScreen(controller).ctrl
  await settled()
  return screen
}

test('the hub counts each kind, and opens an entry where its kind is approved', async () => {
  // Flag "9" belongs to no type: its row is in the list, but no tab counts it. The ids follow the
  // positions, so the row at index 2 is `a2`.
  answer('POST /uavMaterialApp/getApprovalOrders', () => ({
    t: ['1', '1', '3', '5', '9'].map((orderFlag, at) => ({ id: `a${at}`, orderFlag, repairType: '2' })),
  }))
  const hub = await opened(approvalManageCtrl)
  expect(hub.counts).toEqual({ 1: 2, 2: 0, 3: 1, 4: 0, 5: 1 })
  await hub.open(hub.rows[2])
  expect(shownScreen()).toMatchObject({ name: 'wxRepairApproval', params: { repairId: 'a2', repairType: '2' } })
  await hub.open(hub.rows[3])
  expect(shownScreen()).toMatchObject({ name: 'bfApprovalDetail', params: { scrapId: 'a3', scrapType: '2' } })

  // The unknown type matches no screen, so a toast is all that comes of the tap.
  await hub.open(hub.rows[4])
  expect(toasts()).toEqual(['无法识别该申请的类型'])

  // A tab with a code asks `getApprovalOrder` for its own type; the first load asked
  // `getApprovalOrders` for all of them.
  await hub.show('3')
  expect(asked('POST /uavMaterialApp/getApprovalOrder')).toMatchObject({ approvalType: '3', operatorId: 'u-sunhao' })
})

test('a repair without a reason is listed by what is broken, so that its approver need not open it', async () => {
  const repair = { orderFlag: '3', repairType: '1', repairNo: 'SQ1' }
  // The second row has neither reason nor fault and falls back to its number.
  answer('POST /uavMaterialApp/getApprovalOrders', () => ({ t: [{ ...repair, hwFault: '机臂断裂,桨叶损坏' }, repair] }))
  const hub = await opened(approvalManageCtrl)
  expect(hub.rows.map(row => hub.look(row).title)).toEqual(['机臂断裂、桨叶损坏', 'SQ1'])
})

test('an application opens though the list of its steps does not come', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // This promise never settles. The page may wait for the steps only briefly, and the 5000 ms that
  // are advanced below must cover that wait.
  answer('POST /uavMaterialApp/getWbApprovalRecord', () => new Promise(() => {}))
  const ctrl = await opened(() => approvalCtrl({ approvalType: 3, repairId: 'ep-1', repairType: '1' }))
  await vi.advanceTimersByTimeAsync(5000)
  expect(ctrl.state.ready).toBe(true)
})

test('each list of one kind opens its own approvals', async () => {
  for (const [of, name, type] of [
    ['repair', 'wxRepairApproval', undefined],
    ['scrap', 'bfApprovalDetail', '1'],
    ['loss', 'bfApprovalDetail', '2'],
  ] as const) {
    const list = await opened(() => pendingCtrl({ of }))
    await list.open(list.rows[0])
    expect(shownScreen()?.name).toEqual(name)
    // A repair is opened without any `scrapType`, while a scrapping and a loss share one screen
    // and are told apart by it.
    expect(shownScreen()?.params.scrapType).toEqual(type)
  }
  // The row has neither `orderFlag` nor `scrapType`, so its kind must come from the list that it
  // stands in.
  answer('POST /uavMaterialApp/getDsApproval', () => ({ t: [{ id: 'ez-4', reason: '失联' }] }))
  const losses = await opened(() => pendingCtrl({ of: 'loss' }))
  expect(losses.look(losses.rows[0])).toMatchObject({ right: '丢失', lines: expect.arrayContaining(['审批人 孙浩']) })
  await losses.open(losses.rows[0])
  expect(shownScreen()?.params.scrapType).toBe('2')
})

test('a requisition is granted with the numbers that the approver has set, once it is signed', async () => {
  const ctrl = await opened(() => approvalCtrl({ approvalType: 2, applyId: 'er-2' }))
  // No number is missing yet, so the first complaint is the missing decision. Once that is made,
  // the emptied number is what holds the form back.
  await settled(ctrl.pass())
  expect(await tapQuestion('确定')).toBe('请选择审批结果！')

  Object.assign(ctrl.form, { saveType: '1', remarks: '先发六片' })
  ctrl.groups[0].modelList[0].materialNum = ''
  await settled(ctrl.pass())
  expect(await tapQuestion('确定')).toBe('请输入核准数量！')

  ctrl.groups[0].modelList[0].materialNum = '6'
  // The number asked for is remembered apart from `groups`, so it is still 8 after the approver
  // has entered 6.
  expect(ctrl.otherThanAsked(ctrl.groups[0].modelList[0])).toBe('申请数量为8')
  await settled(ctrl.pass())
  // Set after `pass` and in time, since the decision is not sent before the signature. A refusal
  // shows the server's own words and leaves the signature screen.
  answer('POST /uavMaterialApp/saveHcApproval', () => ({ status: '7', flag: '该申请单已撤回' }))
  await signOnTop()
  expect(toasts()).toEqual(['该申请单已撤回'])
  expect(shownScreen()?.name).toBe('approvalManage')

  delete client.answers['POST /uavMaterialApp/saveHcApproval']
  // Without a reply nobody knows whether the decision was stored, so the signature screen stays
  // and offers to check again or to leave it for now.
  answer('POST /uavMaterialApp/saveHcApproval', silence)
  await settled(ctrl.pass())
  await signOnTop()
  // the form below stands still
  expect([shownScreen()?.name, sheet()]).toEqual(['approvalSign', ['再查一次', '先做别的']])
  // The refused request was recorded too, so the last one is the one to look at.
  expect(askedAll('POST /uavMaterialApp/saveHcApproval').at(-1)?.json).toMatchObject({
    id: 'er-2',
    approvalType: '2',
    saveType: '1',
    signUrl: drawing,
    matList: [{ typeName: '桨叶与电机', modelList: [{ id: 'em-jy', materialNum: '6' }] }],
  })
})

test('who signs after a colleague has decided is told so, and decides nothing more', async () => {
  const ctrl = await opened(() => approvalCtrl({ approvalType: 3, repairId: 'ep-1', repairType: '1' }))
  // Added after opening, so the list of steps is one longer than the one noted then, and the name
  // of its new row appears in the message.
  repairs(client.world)[0].steps.push({ approverName: '刘洋' } as Step)
  ctrl.form.saveType = '2'
  await settled(ctrl.pass())
  await settled(signOnTop())
  expect(question()?.text).toBe('该记录已由刘洋处理，您的提交未被采用。')
  expect(askedAll('POST /uavMaterialApp/saveWxApproval')).toEqual([])
})

test('what the applicant has changed since is not granted before its approver has seen it', async () => {
  const ctrl = await opened(() => approvalCtrl({ approvalType: 2, applyId: 'er-2' }))
  ctrl.form.saveType = '1'
  ctrl.groups[0].modelList[0].materialNum = '6'
  // The form still holds 6 for a wish of 8 when the stored wish becomes 20.
  requisitions(client.world)[1].models[0].materialNum = 20
  // words in place of the requisition neither say that it is as it was, nor take its place
  const detail = 'POST /uavMaterialApp/getHcApplyDeatil'
  // The first signing gets no requisition to compare and must stop there. The second gets the
  // changed one, which replaces the models on the page, the entered 6 included, and stops as well.
  answer(detail, () => ({ status: '7', t: '查询失败' }))
  await settled(ctrl.pass())
  await signOnTop()
  answer(detail)
  await settled(ctrl.pass())
  await signOnTop()
  expect(askedAll('POST /uavMaterialApp/saveHcApproval')).toEqual([])
  expect(ctrl.groups[0].modelList[0].materialNum).toBe(20)
  // The wish is now the one already shown, so reloading keeps this 6 and the decision goes out,
  // once.
  ctrl.groups[0].modelList[0].materialNum = '6'
  await settled(ctrl.pass())
  await signOnTop()
  expect(askedAll('POST /uavMaterialApp/saveHcApproval')).toHaveLength(1)
})

// Without `approvalType` the controller takes a scrapping. The last two cases become a loss, type
// 5, one through the `scrapType` in its parameters and the other through that of the loaded
// record.
test.each<[ApprovalParams, string, object]>([
  [{ approvalType: 3, repairId: 'ep-1', repairType: '1' }, 'saveWxApproval', { approvalType: '3', repairtype: '1' }],
  [{ scrapId: 'ez-1', scrapType: '1' }, 'saveBfApproval', { approvalType: '4' }],
  [{ item: 'ez-4', scrapType: '2' }, 'saveBfApproval', { approvalType: '5' }],
  [{ item: 'ez-4' }, 'saveBfApproval', { approvalType: '5' }],
])('a case is decided with what its approver has found out: %o', async (params, operation, sent) => {
  const ctrl = await opened(() => approvalCtrl(params))
  Object.assign(ctrl.form, { caseNo: 'AJ-7', analysisCost: '300', saveType: '1' })
  await settled(ctrl.pass())
  await signOnTop()
  const { json } = askedAll(`POST /uavMaterialApp/${operation}`)[0]
  expect(json).toMatchObject({ ...sent, caseAnalysis: { caseNo: 'AJ-7', analysisCost: '300', casePath: '' } })
  expect(json.modelList[0].materialList).toHaveLength(1)
  expect(shownScreen()?.name).toBe('approvalManage')
})

// "1": it was returned since, and submitted again
test.each(['1', '2'])('who decides at status %s finds what was entered about the case before', async status => {
  signIn('sunhao')
  const caseAnalysis = { caseNo: 'AJ-1', analysisCost: '300', sourceCost: '1', casePath: '/a/b.pdf,' }
  // Altered before opening, because the form is filled from the earlier analysis when the
  // application loads.
  Object.assign(repairs(client.world)[0], { status, caseAnalysis })
  const ctrl = await opened(() => approvalCtrl({ approvalType: 3, repairId: 'ep-1', repairType: '1' }), 'liuyang')
  expect(ctrl.form).toMatchObject({ caseNo: 'AJ-1', analysisCost: '300', sourceCost: '1' })
  // The comma at the end of `casePath` must not produce a second, empty file.
  expect(ctrl.earlier.value?.caseFile).toEqual([{ fileName: 'b.pdf', filePath: '/a/b.pdf' }])
})

test('a requisition that was withdrawn and submitted again still waits for its approver', async () => {
  const ctrl = await opened(() => approvalCtrl({ approvalType: 2, applyId: 'er-2' }))
  // A step of the applicant is left out when decisions are counted. The count stays the same, the
  // requisition is still on the waiting list, and so the decision is sent.
  requisitions(client.world)[1].steps.push({ approverName: '陈飞', shResult: '提交申请' } as Step)
  ctrl.form.saveType = '1'
  await settled(ctrl.pass())
  await signOnTop()
  expect(askedAll('POST /uavMaterialApp/saveHcApproval')).toHaveLength(1)
})

test('a requisition that its applicant has withdrawn meanwhile is not approved', async () => {
  const ctrl = await opened(() => approvalCtrl({ approvalType: 1, applyId: 'er-3' }))
  ctrl.form.saveType = '1'
  // Withdrawing adds no step here. That the requisition is gone shows in the waiting list, and its
  // status tells that the applicant has it back.
  requisitions(client.world).find(({ id }) => id === 'er-3')!.status = '0'
  await settled(ctrl.pass())
  await settled(signOnTop())
  expect(question()?.text).toBe('该记录已撤回或退回，您的提交未被采用。')
  expect(asked('POST /uavMaterialApp/saveApproval')).toBeUndefined()
})

test.each([
  [{ approvalType: 3, repairId: 'ep-1' }, repairs],
  [{ approvalType: 1, applyId: 'er-3' }, requisitions],
] as const)('who decides on an application that was cancelled meanwhile is told so: %o', async (params, stored) => {
  const ctrl = await opened(() => approvalCtrl(params))
  ctrl.form.saveType = '1'
  // Nothing is left to load, so no status can tell who has the application. That there are fewer
  // steps than at opening marks it as cancelled.
  stored(client.world).splice(0)
  await settled(ctrl.pass())
  await settled(signOnTop())
  expect(question()?.text).toBe('该记录已撤回或退回，您的提交未被采用。')
})

test.each([
  [{ approvalType: 3, repairId: 'ep-3' }, 'saveWxApproval'],
  [{ scrapId: 'ez-5', scrapType: '2' }, 'saveBfApproval'],
] as const)('a case that a colleague had returned before it was opened is not decided on: %o', async (params, save) => {
  // The return is already among the steps noted at opening, so no new step can reveal it; the
  // waiting list has to.
  const ctrl = await opened(() => approvalCtrl(params))
  ctrl.form.saveType = '1'
  await settled(ctrl.pass())
  await settled(signOnTop())
  expect(question()?.text).toBe('该记录已撤回或退回，您的提交未被采用。')
  expect(asked(`POST /uavMaterialApp/${save}`)).toBeUndefined()
})

test('an application that was decided before it was opened, from an older list, is not decided once more', async () => {
  signIn('sunhao')
  const one = requisitions(client.world).find(({ id }) => id === 'er-3')!
  // the first of two approvers has passed it, and his answer got lost
  one.steps.push({ approverName: '孙浩', shResult: '通过' } as Step)
  // The step and the status are both set before opening, so the count does not change. The
  // application is off this approver's list but not back with its applicant, hence the message
  // about the next step.
  one.status = '2'
  const ctrl = await opened(() => approvalCtrl({ approvalType: 1, applyId: 'er-3' }))
  ctrl.form.saveType = '1'
  await settled(ctrl.pass())
  await settled(signOnTop())
  expect(question()?.text).toBe('该记录已进入下一步，您的提交未被采用。')
  expect(asked('POST /uavMaterialApp/saveApproval')).toBeUndefined()
})

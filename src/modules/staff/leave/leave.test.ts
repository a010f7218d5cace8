import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import {
  answer,
  asked,
  askedAll,
  client,
  localFile,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { labels, tapButton } from '../../../../test/lists'
import { Reply } from '../../../../demo/answers'
import { leaves } from '../../../../demo/staff/leave'
import { feedback } from '@/core/feedback'
import { goto, leave, lifeKey, stack } from '@/core/screens'
import { formsBegun, formsLeft } from '@/domain/local/waiting'
import { openDraft } from '@/kit/saving/keptDraft'
import { hasDraft } from '@/kit/saving/keptDraft'
import { enterInto } from '@/kit/form/entries'
import { change, isReadonly } from '@/kit/form/fields'
import { datedifference, isPicture, type Leave, type OpenedLeave } from './application'
import { rsApplyFormCtrl } from './rsApplyForm'
import rsApplyForm from './rsApplyForm.vue'
import { rsApplyListCtrl } from './rsApplyList'

const list = 'POST /olvuApplyApp/rsApplyList'
const save = 'POST /olvuApplyApp/rsApplySave'
const load = 'POST /olvuApplyApp/rsApplyForm'

test.each([
  ['2026-05-01', '2026-05-01', 1],
  ['2026-05-03', '2026-05-01', 3],
  ['2028-02-28', '2028-03-01', 3],
  ['2026-05-01', '', undefined],
])('from %s to %s are %s days', (start, end, days) => expect(datedifference(start, end)).toBe(days))

test('an attachment is a picture by its ending alone', () =>
  expect(['/a/b.JPG', '/a/b.jpg.pdf', '/a.png/b', '/a/c.wmf'].map(isPicture)).toEqual([true, false, false, true]))

test('the conditions go with the tab, a pull and a withdrawal; the tab stays for the next visit', async () => {
  const { id: userId } = signIn()
  const ctrl = await opened(() => rsApplyListCtrl())
  const first = { userId, listType: '1', pageNo: '1', pageSize: '15' }
  const cleared = { applyType: '', applyState: '', state: '', applyPersonName: '', depName: '' }
  expect(asked(list)).toEqual(first)

  const search = async () => {
    ctrl.filter!.form.applyPersonName = '李'
    await ctrl.filter!.search()
    expect(asked(list)).toEqual({ ...first, ...cleared, applyPersonName: '李' })
  }
  await search()
  await ctrl.pull()
  expect(asked(list)).toEqual({ ...first, ...cleared })
  expect(ctrl.filter!.form.applyPersonName).toBe('')

  await search()
  const [row] = ctrl.rows
  expect(labels(ctrl.actions(row))).toEqual(['撤回'])
  answer('POST /olvuApplyApp/backTask', () => ({ status: '1', flag: '已审批，不能撤回' }))
  await tapButton(ctrl.actions(row), '撤回')
  expect(question()).toMatchObject({ title: '提示', text: '确认撤回该请假申请吗？' })
  const before = askedAll(list).length
  await tapQuestion('确定')
  expect(toasts()).toEqual(['已审批，不能撤回'])
  expect(askedAll(list)).toHaveLength(before + 1)
  answer('POST /olvuApplyApp/backTask', () => ({ status: 0 }))
  await tapButton(ctrl.actions(row), '撤回', '确定')
  expect(toasts().at(-1)).toBe('撤回成功！')
  expect(asked(list)).toEqual({ ...first, ...cleared })

  await search()
  await ctrl.show('2')
  expect(asked(list)).toEqual({ ...first, ...cleared, listType: '2' })
  expect(openScreen(() => rsApplyListCtrl()).ctrl.tab).toBe('2')
  await settled()
})

test('a leave whose withdrawal got no answer stands as the server has it', async () => {
  signIn()
  const ctrl = await opened(() => rsApplyListCtrl())
  const own = () => ctrl.rows.find(({ id }) => id === 'leave-1')!
  const back = 'POST /olvuApplyApp/backTask'
  client.network = 'none'
  await tapButton(ctrl.actions(own()), '撤回', '确定')
  expect(labels(ctrl.actions(own())), 'nothing went out').toEqual(['撤回'])
  client.network = 'wifi'
  loseAnswers(back)
  await tapButton(ctrl.actions(own()), '撤回', '确定')
  expect(labels(ctrl.actions(own()))).toEqual(['重新提交', '删除'])
})

test.each([
  [{}, ['继续填写', '删除'], '1'],
  [{ taskDefKeyBackFlag: 'apply' }, ['撤回'], '0'],
  [{ applyState: '05' }, ['重新提交', '删除'], '1'],
])('an own application with %j offers %j', async (row, offered, isReadOnly) => {
  signIn()
  answer(list, () => ({ status: '0', t: { list: [{ id: 'a', ...row }], count: 1 } }))
  const ctrl = await opened(() => rsApplyListCtrl())
  expect(labels(ctrl.actions(ctrl.rows[0]))).toEqual(offered)
  await ctrl.open(ctrl.rows[0])
  expect(shownScreen()?.params.item).toMatchObject({ id: 'a', isReadOnly })
})

async function openForm(item: OpenedLeave | '' = '') {
  goto('rsApplyList')
  goto('rsApplyForm', { item })
  const ctrl = await opened(() => rsApplyFormCtrl(item), stack.at(-1)!.life)
  return ctrl
}
const leaveOf = (id: string, isReadOnly: '0' | '1' = '1'): OpenedLeave => ({ id, taskId: `task-${id}`, isReadOnly })
async function pickFirst() {
  await settled()
  const popup = feedback.popups[0]
  await settled(popup.done([popup.props.rows[0]]))
}

test('a leave ends on its first day or later; moved to later days, it takes its last day along', async () => {
  vi.setSystemTime(new Date(2027, 0, 20))
  signIn()
  const { apply, fields } = await openForm()
  const [, start, end] = fields
  const pick = (field: typeof start, day: string) => change(field, apply, { [field.key]: day })
  pick(start, '2027-02-05')
  expect((end.date as (leave: Leave) => unknown)(apply)).toEqual({ min: '2027-02-05', max: '2028-01-20' })
  pick(end, '2027-02-08')
  pick(start, '2027-02-06')
  expect(apply.applyEnd).toBe('2027-02-08')
  pick(start, '2027-02-15')
  expect(apply.applyEnd).toBe('2027-02-15')
})

test('an application that was taken back while its approver signed is only shown to her', async () => {
  signIn('wangfang')
  const ctrl = await openForm(leaveOf('leave-1'))
  enterInto(ctrl.opinion.form, { infoFlowImagePath: '/sign/1.png' })
  Object.assign(
    leaves(client.world).find(one => one.id === 'leave-1')!,
    { applyState: '04', taskId: 'later' },
  )
  await ctrl.applySave('同意', '0')
  await settled()
  expect(question()?.text).toBe('该申请已处理，您的意见没有提交。')
  expect(ctrl.viewOnly.value).toBe(true)
})

test('who decides on a leave after a colleague reads who was quicker, and sends nothing', async () => {
  signIn('wangfang')
  const ctrl = await openForm(leaveOf('leave-1'))
  enterInto(ctrl.opinion.form, { infoFlowImagePath: '/sign/1.png' })
  const leave = leaves(client.world).find(one => one.id === 'leave-1')!
  // the applicant had taken it back and submitted it again before
  leave.history.push({ assigneeName: '李伟' } as never, { assigneeName: '刘洋' } as never)
  Object.assign(leave, { applyState: '02', taskId: 'later', userIds: [] })
  await ctrl.applySave('驳回', '0')
  expect(question()?.text).toBe('该申请已由刘洋处理，您的意见没有提交。')
  expect(askedAll(save)).toEqual([])
})

test('a decision that got lost goes out again, though the applicant has submitted the same once more', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn('wangfang')
  const ctrl = await openForm(leaveOf('leave-1'))
  enterInto(ctrl.opinion.form, { infoFlowImagePath: '/sign/1.png' })
  answer(save, silence)
  await expect(ctrl.applySave('同意', '0')).rejects.toThrow()
  answer(save)
  const leave = leaves(client.world).find(one => one.id === 'leave-1')!
  leave.history.push({ assigneeName: '李伟' } as never)
  leave.taskId = 'later'
  vi.setSystemTime(Date.now() + 60_000)
  await ctrl.applySave('同意', '0')
  expect(question()).toBeUndefined()
  expect(asked(save)).toMatchObject({ taskId: 'later' })
  expect(leave.applyState).toBe('02')
})

test('an application that its applicant has changed and submitted anew is shown to its approver before she decides', async () => {
  signIn('wangfang')
  const ctrl = await openForm(leaveOf('leave-1'))
  enterInto(ctrl.opinion.form, { infoFlowRemark: '注意休息', infoFlowImagePath: '/sign/1.png' })
  const leave = leaves(client.world).find(one => one.id === 'leave-1')!
  Object.assign(leave, { applyEnd: '2027-03-31', taskId: 'later' })
  await ctrl.applySave('同意', '0')
  expect(question()?.text).toBe('该记录刚被修改（结束时间），请核对后重新提交')
  expect(askedAll(save)).toEqual([])
  expect(ctrl.apply.applyEnd).toBe('2027-03-31')
  await tapQuestion('确定')
  await ctrl.applySave('同意', '0')
  expect(asked(save)).toMatchObject({ taskId: 'later', infoFlowRemark: '注意休息' })
  expect(leave.applyState).toBe('02')
})

test('an application is checked in order, goes to the chosen approver, and only once', async () => {
  const { id: userId } = signIn()
  const ctrl = await openForm()
  const steps = [
    ['请选择类型！', { applyType: '2' }],
    ['请选择开始时间！', { applyStart: '2027-02-01' }],
    ['请选择结束时间！', { applyEnd: '2027-02-03' }],
  ] as const
  for (const [text, next] of steps) {
    await ctrl.submitApply()
    expect(toasts().at(-1)).toBe(text)
    Object.assign(ctrl.apply, next)
  }
  const serverSave = client.answers[save]
  answer(save, async (...call) => {
    await serverSave(...call)
    return silence()
  })
  const lost = expect(ctrl.submitApply()).rejects.toThrow()
  await pickFirst()
  await lost
  expect(asked(save)).toMatchObject({
    userId,
    userIds: 'u-wangfang',
    applyStart: '2027-02-01',
    applyEnd: '2027-02-03',
    applyDays: '3',
    comment: '',
  })
  void ctrl.submitApply()
  await pickFirst()
  expect(askedAll(save)).toHaveLength(1)
  expect(toasts().at(-1)).toBe('上次提交已保存成功！')
  expect(shownScreen()?.name).toBe('rsApplyList')
  expect(leaves(client.world)[0]).toMatchObject({ applyState: '01', userIds: ['u-wangfang'] })
})

test('an application that was begun goes on after a restart, with its words, until the user begins anew', async () => {
  signIn()
  const first = await openForm()
  Object.assign(first.apply, { applyType: '2', applyTypeStr: '事假', applyReason: '搬家' })
  await settled()
  // the app ends: nobody leaves the form
  const again = await openForm()
  expect(again.apply).toMatchObject({ ...first.apply })
  expect(again.draft.resumed).toBe(true)
  const { id } = again.apply
  await again.draft.discard()
  expect(again.apply.applyReason).toBe('')
  expect(again.draft.resumed).toBe(false)
  expect(again.apply.id).not.toBe(id)
  const { apply, draft } = await openForm()
  expect(apply.id).toEqual(again.apply.id)
  expect(draft.resumed).toBe(false)
})

test('an application that did not get through waits among the unsent ones, also once it is changed', async () => {
  signIn()
  goto('rsApplyForm', { item: '' })
  const { ctrl } = openScreen(() => rsApplyFormCtrl(''), stack.at(-1)!.life)
  await settled()
  Object.assign(ctrl.apply, { applyType: '2', applyStart: '2027-02-01', applyEnd: '2027-02-03' })
  client.network = 'none'
  const failed = expect(ctrl.submitApply()).rejects.toThrow()
  await pickFirst()
  await failed
  ctrl.apply.applyReason = '探亲'
  await settled()
  expect(formsLeft()).toHaveLength(1)
  client.network = 'wifi'

  // opened again, it offers a new beginning once: what the draft's own note would clear is not what he has typed
  openDraft(formsLeft()[0])
  const page = document.createElement('div')
  const app = createApp(rsApplyForm, { params: { item: '' } })
  app.provide(lifeKey, stack.at(-1)!.life).mount(page)
  onTestFinished(() => app.unmount())
  await settled()
  expect(page.textContent!.match(/重新填写/g)).toHaveLength(1)

  await ctrl.draft.discard()
  expect(formsLeft()).toEqual([])
})

test('the signature of a decision that was sent from the home does not stay on the phone', async () => {
  signIn('wangfang')
  goto('index')
  const item = leaveOf('leave-1')
  const page = async () => {
    const screen = openScreen(() => rsApplyFormCtrl(item), stack.at(-1)!.life)
    await settled()
    return screen
  }
  goto('rsApplyForm', { item })
  const first = await page()
  enterInto(first.ctrl.opinion.form, { infoFlowImagePath: '/sign/1.png' })
  client.network = 'none'
  await first.ctrl.applySave('同意', '0').catch(() => {})
  first.leave()
  client.network = 'wifi'
  goto('index')
  openDraft(formsLeft()[0])
  const { ctrl, leave } = await page()
  await settled(ctrl.applySave('同意', '0'))
  leave()
  expect([shownScreen()?.name, hasDraft('leaveStep_task-leave-1')]).toEqual(['index', false])
})

test('who has rubbed out what he had typed leaves without a question', async () => {
  signIn()
  goto('rsApplyList')
  goto('rsApplyForm', { item: '' })
  const { ctrl } = openScreen(() => rsApplyFormCtrl(''), stack.at(-1)!.life)
  await settled()
  for (const applyReason of ['探亲', '']) {
    ctrl.apply.applyReason = applyReason
    await settled()
  }
  await settled(leave())
  expect([question(), shownScreen()?.name]).toEqual([undefined, 'rsApplyList'])
})

test('whose application has arrived without an answer is told, and finds nothing of it in the next one', async () => {
  signIn()
  const { apply, submitApply } = await openForm()
  Object.assign(apply, { applyType: '2', applyStart: '2027-02-01', applyEnd: '2027-02-03', applyReason: '搬家' })
  loseAnswers(save)
  const lost = expect(submitApply()).rejects.toThrow()
  await pickFirst()
  await lost
  await openForm()
  expect(toasts()).toContain('上次提交的请假申请已保存成功')
  expect((await openForm()).apply.applyReason).toBe('')
})

test('the opinion of an approver does not count as a record that he has not sent', async () => {
  signIn('wangfang')
  const { opinion } = await openForm(leaveOf('leave-3'))
  opinion.entered.infoFlowRemark = '同意'
  await settled()
  expect([hasDraft(opinion.keptAs()), formsBegun()]).toEqual([true, []])
})

test('an application that is begun anew without signal waits for its own id, and does not take the former one', async () => {
  signIn()
  const { apply, draft, state } = await openForm()
  const { id } = apply
  client.network = 'none'
  await expect(draft.discard()).rejects.toThrow()
  expect(state).toMatchObject({ ready: false, failed: true })
  client.network = 'wifi'
  await state.again()
  expect(state.ready).toBe(true)
  expect(apply.id).not.toBe(id)
})

test.each([false, true])('a deleted application leaves no words to the next one (answer lost: %s)', async lost => {
  signIn()
  const deletion = 'POST /olvuApplyApp/deleteApply'
  if (lost) loseAnswers(deletion)
  const { apply, addedPictures } = await openForm()
  apply.applyReason = '搬家'
  await addedPictures.put(localFile('a.jpg'))
  const ctrl = await opened(() => rsApplyListCtrl())
  await tapButton(ctrl.actions(ctrl.rows.find(({ id }) => id === apply.id)!), '删除', '确定')
  const next = await openForm()
  expect(next.apply.applyReason).toBe('')
  expect(next.draft.resumed).toBe(false)
})

const refused = () => ({ status: '1', flag: '系统繁忙' })
test.each([
  ['refuses', refused, undefined, '搬家'],
  ['fails over', () => new Reply(500), undefined, '搬家'],
  ['has, and no longer gives', refused, '01', ''],
])('of an application that the server %s, the next has only words that are still to go', async (...row) => {
  const [, gone, applyState, reason] = row
  signIn()
  const { apply } = await openForm()
  apply.applyReason = '搬家'
  await settled()
  const served = client.answers[load]
  answer(load, refused)
  await openForm()
  answer(load, (...sent) => (sent[0].id ? gone() : served(...sent)))
  answer(list, () => ({ status: '0', t: { list: [{ id: apply.id, applyState }], count: 1 } }))
  // a failure may pass: only the second one is taken for the application's own
  await openForm()
  const next = await openForm()
  expect(next.apply.id).not.toBe(apply.id)
  expect(next.apply.applyReason).toBe(reason)
})

test('no other application is begun beside one that may be submitted, as long as the server only fails over it', async () => {
  signIn()
  const ctrl = await openForm()
  Object.assign(ctrl.apply, { applyType: '2', applyStart: '2027-02-01', applyEnd: '2027-02-03' })
  answer(save, silence)
  const lost = expect(ctrl.submitApply()).rejects.toThrow()
  await pickFirst()
  await lost
  const served = client.answers[load]
  answer(load, (...sent) => (sent[0].id ? new Reply(500) : served(...sent)))
  for (const _ of [1, 2, 3]) expect((await openForm()).state.failed).toBe(true)
  answer(load, served)
  expect((await openForm()).apply.id).toBe(ctrl.apply.id)
})

test('after a lost answer, an application that still waits for its applicant is submitted again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn()
  const ctrl = await openForm()
  Object.assign(ctrl.apply, { applyType: '2', applyStart: '2027-02-01', applyEnd: '2027-02-03' })
  answer(save, silence)
  const lost = expect(ctrl.submitApply()).rejects.toThrow()
  await pickFirst()
  await lost
  answer(save)
  vi.setSystemTime(Date.now() + 60_000)
  void ctrl.submitApply()
  await pickFirst()
  expect(leaves(client.world)[0]).toMatchObject({ applyState: '01', userIds: ['u-wangfang'] })
})

test('who submits once more what was rejected after a lost answer is told so', async () => {
  signIn()
  const ctrl = await openForm()
  Object.assign(ctrl.apply, { applyType: '1', applyStart: '2027-02-01', applyEnd: '2027-02-03' })
  loseAnswers(save)
  const lost = expect(ctrl.submitApply()).rejects.toThrow()
  await pickFirst()
  await lost
  answer(save)
  const [leave] = leaves(client.world)
  const step = {
    activityName: '审批',
    assigneeId: 'u-wangfang',
    assigneeName: '王芳',
    endTime: '',
    comment: '应为事假',
  }
  leave.history.push(step)
  Object.assign(leave, { applyState: '05', taskId: 'returned', userIds: [] })

  void ctrl.submitApply()
  await pickFirst()
  expect(await tapQuestion('确定')).toContain('又回到本环节')
  expect(leave).toMatchObject({ applyState: '05' })
})

test('a rejection whose answer got lost does not stand for the application that was submitted again', async () => {
  signIn('wangfang')
  const leave = leaves(client.world).find(({ id }) => id === 'leave-3')!
  const ctrl = await openForm(leaveOf('leave-3'))
  enterInto(ctrl.opinion.form, { infoFlowImagePath: '/upload/sign/1.png' })
  loseAnswers(save)
  await expect(ctrl.applySave('驳回', '0')).rejects.toThrow()
  answer(save)
  leave.history.push({
    activityName: '提交申请',
    assigneeId: leave.userId,
    assigneeName: '李伟',
    endTime: '',
    comment: '',
  })
  Object.assign(leave, { applyState: '01', taskId: 'again', userIds: ['u-wangfang'] })
  await settled(ctrl.applySave('驳回', '0'))
  expect(question()?.text).toContain('又回到本环节')
  expect(toasts()).not.toContain('保存成功！')
})

test('a decision that arrived unanswered is saved when the next approver has decided too, and no status is given', async () => {
  signIn('wangfang')
  const leave = leaves(client.world).find(({ id }) => id === 'leave-3')!
  const shown = client.answers[load]
  answer(load, (...call) => {
    const form = shown(...call) as { t: { olvuApply: Leave } }
    delete form.t.olvuApply.receiveStatus
    return form
  })
  const ctrl = await openForm(leaveOf('leave-3'))
  enterInto(ctrl.opinion.form, { infoFlowImagePath: '/upload/sign/1.png' })
  loseAnswers(save)
  await expect(ctrl.applySave('同意', '0')).rejects.toThrow()
  const [step] = leave.history.slice(-1)
  leave.history.push({ ...step, assigneeId: 'u-sunhao', assigneeName: '孙浩' })
  await settled(ctrl.applySave('同意', '0'))
  expect([question(), toasts().at(-1)]).toEqual([undefined, '上次提交已保存成功！'])
})

test.each<[Partial<Leave>, '0' | '1', { locked: boolean; onlyShown: boolean }]>([
  [{ whetherModifiedForm: true }, '1', { locked: false, onlyShown: false }],
  [{ whetherModifiedForm: true }, '0', { locked: true, onlyShown: true }],
  [{ whetherModifiedForm: true, receiveStatus: 2 }, '1', { locked: true, onlyShown: true }],
  [{}, '1', { locked: true, onlyShown: false }],
  [{ whetherModifiedForm: false }, '1', { locked: false, onlyShown: false }],
])('%j opened with %s is %j', async (olvuApply, readOnly, { locked, onlyShown }) => {
  signIn()
  answer(load, () => ({ status: '0', t: { olvuApply } }))
  const { fields, apply, viewOnly } = await openForm(leaveOf('leave-1', readOnly))
  // the type, and the first day
  for (const field of fields.slice(0, 2)) expect(isReadonly(field, apply), field.label).toBe(locked)
  expect(viewOnly.value).toBe(onlyShown)
})

test('an approver must have signed, and passes it on with the next approvers', async () => {
  signIn('wangfang')
  const ctrl = await openForm(leaveOf('leave-1'))
  await ctrl.applySave('同意', '1')
  expect(question()?.title).toBe('签名不能为空！')
  expect(askedAll(save)).toEqual([])
  await tapQuestion('确定')

  answer('POST /flowSign/getSignPath', () => ({ flag: '/sign/w.png' }))
  const sending = ctrl.applySave('同意', '1')
  await pickFirst()
  await sending
  const sent = asked(save)!
  expect(sent).toMatchObject({ comment: '同意', infoFlowImagePath: '/sign/w.png', userIds: 'u-sunhao' })
  // the dates are the applicant's
  expect(sent).not.toHaveProperty('applyStart')
  expect(leaves(client.world)[0]).toMatchObject({ applyState: '01', userIds: ['u-sunhao'] })
})

test('where the phone ends the app, an approver finds his remark and signature again, until he has decided', async () => {
  signIn('wangfang')
  const { opinion } = await openForm(leaveOf('leave-1'))
  enterInto(opinion.form, { infoFlowRemark: '注意休息', infoFlowImagePath: '/sign/1.png' })
  await settled()
  // of another application he has said nothing
  const other = await openForm(leaveOf('leave-3'))
  expect(other.opinion.form).toEqual({ infoFlowRemark: '', infoFlowImagePath: '' })

  const again = await openForm(leaveOf('leave-1'))
  expect(again.opinion.resumed).toBe(true)
  await again.applySave('同意', '0')
  expect(asked(save)).toMatchObject({ infoFlowRemark: '注意休息', infoFlowImagePath: '/sign/1.png' })
  expect(Object.keys(localStorage).filter(key => key.includes('leaveStep'))).toEqual([])
})

test('a remark that the server has of the step stands over the one that was left on the phone', async () => {
  signIn('wangfang')
  const { opinion } = await openForm(leaveOf('leave-1'))
  enterInto(opinion.form, { infoFlowRemark: '注意休息', infoFlowImagePath: '/sign/1.png' })
  await settled()
  const olvuApply = { id: 'leave-1', taskId: 'task-leave-1', infoFlowRemark: '同意回家' }
  answer(load, () => ({ status: '0', t: { olvuApply } }))
  const again = await openForm(leaveOf('leave-1'))
  expect(again.opinion.form).toEqual({ infoFlowRemark: '同意回家', infoFlowImagePath: '/sign/1.png' })
})

test('nobody to choose from is said; a refused save keeps the chosen approvers; a refused form leads home', async () => {
  signIn('wangfang')
  answer(load, () => ({ status: '0', t: { olvuApply: { id: 'x' }, userList: [] } }))
  const ctrl = await openForm(leaveOf('leave-1'))
  const { 'POST /common/chooseUser': chooseUser } = client.answers
  answer('POST /common/chooseUser', () => ({ status: '0', t: [] }))
  await settled(ctrl.applySave('同意', '1'))
  expect(toasts()).toEqual(['该审批角色未分配人员！'])
  expect(feedback.popups[0].props.rows).toEqual([])
  await settled(feedback.popups[0].done())

  answer('POST /common/chooseUser', chooseUser)
  answer(save, () => ({ status: '9', flag: '流程异常' }))
  void ctrl.applySave('同意', '1')
  await pickFirst()
  expect(question()).toMatchObject({ title: '保存失败，请重新提交！', text: '流程异常' })
  await tapQuestion('确定')
  await ctrl.applySave('同意', '1')
  expect(askedAll(save)).toHaveLength(2)
  expect(feedback.popups).toEqual([])
  expect(asked(save)?.userIds).not.toBe('')
  await tapQuestion('确定')
  // another decision passes nothing on to them
  await ctrl.applySave('同意', '0')
  expect(asked(save)?.userIds).toBe('')
  await tapQuestion('确定')

  answer(load, () => ({ status: '1', flag: '该申请已删除' }))
  await openForm(leaveOf('leave-1'))
  expect(question()).toMatchObject({ title: '提示信息', text: '该申请已删除' })
  await tapQuestion('取消')
  expect(shownScreen()?.name).toBe('index')
})

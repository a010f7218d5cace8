/*
 * Tests the list, the form and the signature page of hand-over logs through their controllers,
 * against a demo server whose world the tests can read and change. A test opens a controller as
 * some user, acts on it, and compares the requests sent, the stored logs and the question or toast
 * shown. Colleagues are played by changing the world while a page is open. Failures are played by
 * `answer` with a reply of its own or by `loseAnswers`; calling `answer` with the key alone
 * afterwards lets the same request succeed again.
 */
import { expect, test, vi } from 'vitest'
import { getNowDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { back, goto, newLife, stack } from '@/core/screens'
import { recordsBegun } from '@/domain/local/waiting'
import { enterInto, entriesOf } from '@/kit/form/entries'
import { enter, fill, rowsOf } from '@/kit/form/fields'
import { addRow } from '@/kit/form/repeated'
import { whoseTurn } from '@/kit/paper/paperSteps'
import { no, Reply, yes } from '../../../../demo/answers'
import { logs } from '../../../../demo/maintenance/handover'
import {
  answer,
  asked,
  askedAll,
  client,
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
  toasts,
} from '../../../../test/client'
import { endClient, open } from '../../../../test/forms'
import { tapButton } from '../../../../test/lists'
import { jjbPlanLogAddCtrl } from './jjbPlanLogAdd'
import { jjbPlanLogSearchListCtrl } from './jjbPlanLogSearchList'
import { jjbPlanLogSignatureCtrl, type LogSignatureParams } from './jjbPlanLogSignature'
import type { Log } from './requests'

const save = 'POST /jjbPlanLog/saveJjbPlanLog'
/**
 * The window size is set before the list opens, because the list behaves differently on a phone
 * and on a tablet.
 */
async function list(width: number, height: number) {
  vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(width)
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(height)
  signIn('sunhao')
  const ctrl = await opened(jjbPlanLogSearchListCtrl)
  return ctrl
}
/**
 * Opens a new log for a fixed day. `cell` gives a column together with the first row of its list,
 * as a pair to spread into `enter` or `fill`; later rows have to be reached through the draft
 * itself.
 */
async function form() {
  signIn('sunhao')
  const { ctrl, leave } = openScreen(() => jjbPlanLogAddCtrl({ dutyDateStr: '2030-01-05' }))
  await settled()
  const listed = (key: keyof Log) => ctrl.sections.find(({ field }) => field.key === key)!.field
  const cell = (key: keyof Log, member: string) =>
    [listed(key).rows!.fields.find(one => one.key === member)!, rowsOf(listed(key), ctrl.draft.form)[0]] as const
  return { ...ctrl, leave, cell, add: (key: keyof Log) => void addRow(listed(key), ctrl.draft.form) }
}
/** Searches the open picker, and takes the first row found. */
async function take(search: string) {
  // The picker has to be open before the last pop-up is taken, hence the wait.
  await settled()
  const { props, done } = feedback.popups.at(-1)!
  // A picker is answered with a list of rows, also where one is chosen; `slice` keeps it a list.
  await settled(done((await props.pages(1, search)).rows.slice(0, 1)))
}

// Both limits are inclusive: 520 by 790 counts as a tablet, while one pixel less in either
// direction leads to the phone's signature page. The status matters only on a tablet, where '0'
// opens the form and '1' the signature page.
test.each([
  [520, 790, '0', 'jjbPlanLogAdd'],
  [520, 790, '1', 'jjbPlanLogIpdSignature'],
  [519, 790, '0', 'jjbPlanLogSignature'],
  [520, 789, '0', 'jjbPlanLogSignature'],
])('at %i by %i his own log of status %s opens %s', async (width, height, status, name) => {
  const ctrl = await list(width, height)
  await ctrl.open({ ...ctrl.rows[0], status })
  expect(shownScreen()).toMatchObject({ name, params: { item: { id: 'log-1', flag: true } } })
})

test('the list comes by fours, adds nothing on a phone, and withdraws a log once', async () => {
  const ctrl = await list(390, 844)
  await ctrl.list.loadMore()
  // The first page brought four rows and the second brings two, which makes the six below and
  // leaves nothing more to load.
  expect(asked('GET /jjbPlanLog/findJjbPlanLogList')).toEqual({ workContents: '', currentPage: '2', pageNum: '4' })
  expect(ctrl.rows).toHaveLength(6)
  expect(ctrl.list.more).toBe(false)
  expect(ctrl.buttons()).toMatchObject([{ label: '新增', pale: true }])
  await tapButton(ctrl.buttons(), '新增')
  expect(question()?.text).toBe('该设备不支持交接班添加，请使用pad登录!')
  const row = ctrl.rows[0]
  // These buttons are kept from before the withdrawal, to be tapped a second time when their row
  // is out of date.
  const buttons = ctrl.actions(row)
  await tapButton(buttons, '撤回', '是')
  expect(ctrl.rows[0].id).toBe('log-1')
  expect(ctrl.actions(ctrl.rows[0])).toEqual([])
  // the list was drawn before that
  await tapButton(buttons, '撤回', '是')
  // The second tap was confirmed as well, yet only one request went out: the changed status
  // stopped it.
  expect(askedAll('POST /jjbPlanLog/jjbPlanLogReback').map(seen => seen.params)).toEqual([{ id: 'log-1', status: '0' }])
  expect(question()?.text).toBe('该记录刚有变化，请核对后再操作。')
})

test.each([
  ['继续填写', '2029-12-31'],
  ['填写新日志', '2030-01-01'],
])('who has begun a log before midnight finds it at the next 新增: %s', async (answered, dutyDateStr) => {
  signIn('sunhao')
  const day = '2029-12-31'
  goto('jjbPlanLogAdd', { dutyDateStr: day })
  // The form is given the life of the screen that `goto` has just put on the stack, as if that
  // screen had opened it.
  const { ctrl: begun, leave } = openScreen(() => jjbPlanLogAddCtrl({ dutyDateStr: day }), stack.at(-1)!.life)
  await settled()
  // Something has to be entered, or there would be no begun log to ask about later.
  enterInto(begun.draft.form, { riskControlList: [{ content: '跨越高铁' }] })
  await settled()
  leave()
  back()
  // The server now names the next day. The user's answer decides whether the form opens for that
  // day or for the one he had begun.
  answer('GET /jjbPlanLog/checkAdd', () => ({ status: '1', params: '2030-01-01' }))
  const ctrl = await list(520, 790)
  await settled(tapButton(ctrl.buttons(), '新增'))
  expect(await tapQuestion(answered)).toBe('2029-12-31的日志尚未提交，继续填写？')
  expect(shownScreen()).toMatchObject({ name: 'jjbPlanLogAdd', params: { dutyDateStr } })
})

test('a log that was withdrawn without an answer does not stand there as submitted', async () => {
  const ctrl = await list(390, 844)
  const key = 'POST /jjbPlanLog/jjbPlanLogReback'
  // The withdrawal takes effect on the server and only its answer is lost, so the row must show
  // '0' although no success was reported.
  loseAnswers(key)
  await tapButton(ctrl.actions(ctrl.rows[0]), '撤回', '是')
  await settled()
  expect(ctrl.rows[0]).toMatchObject({ id: 'log-1', status: '0' })
})

test('who withdraws a log reads whose it is, and who of the next shift has signed it', async () => {
  const ctrl = await list(390, 844)
  // The signature is added after the list was opened, and the question names it all the same.
  logs(client.world)[0].signList = [{ name: '何静', filePath: '' }]
  await tapButton(ctrl.actions(ctrl.rows[0]), '撤回')
  expect(question()?.emphasis).toBe('何静已签名接班，修改后请通知其重新核对。')
  await tapQuestion('否')
  // Without signatures the second log leaves one thing to warn of, that somebody else submitted
  // it.
  logs(client.world)[1].signList = []
  await tapButton(ctrl.actions(ctrl.rows[1]), '撤回')
  expect(question()?.emphasis).toBe('该日志由何静提交，撤回后请通知其重新提交。')
})

test('unfinished work is carried over once, and only routine work is taken back', async () => {
  const { draft, add, cell } = await form()
  add('workInfo02List')
  await take('测距')
  // The search text travels encoded by `encodeURI`, not as it was typed.
  expect(asked('POST /jjbPlanLog/chooseLSWork')).toEqual({ dutyDateStr: '2030-01-05', workContent: encodeURI('测距') })
  // '0' marks work as unfinished. The next day's routine list then holds its own row and the copy,
  // which has status '1'.
  for (const key of ['workInfo01List', 'workInfo02List'] as const) enter(...cell(key, 'workCompletion'), '0')
  expect(draft.form.nextWorkInfo01List).toMatchObject([{ status: '0' }, { status: '1', workType: '2-1' }])
  // The string is gone through by character, so each work is completed, reopened and completed
  // again. The routine copy disappears with the last tick; the temporary one stays, and stays
  // single although '0' was entered twice.
  for (const key of ['workInfo01List', 'workInfo02List'] as const)
    for (const tick of '101') enter(...cell(key, 'workCompletion'), tick)
  expect(draft.form.nextWorkInfo01List).toMatchObject([{ status: '0' }])
  expect(draft.form.nextWorkInfo02List).toMatchObject([
    { workContent: '核对东山线故障测距', status: '1', workType: '2-2' },
  ])
})

test('routine work that is completed leaves the next day the copy of an unfinished row with the same texts', async () => {
  const { draft, sections, add } = await form()
  for (let count = 0; count < 2; count++) add('workInfo01List')
  const done = sections[0].field.rows!.fields.find(({ key }) => key === 'workCompletion')!
  // The two rows just added are at the end and have the same texts, so their copies cannot be told
  // apart by content. Completing one row may take away one copy and no more.
  const [first, second] = draft.form.workInfo01List!.slice(-2)
  const tick = (row: object, value: string) => enter(done, row as Record<string, unknown>, value)
  for (const row of [first, second]) tick(row, '0')
  const copies = () => draft.form.nextWorkInfo01List!.filter(({ status }) => status === '1')
  tick(first, '1')
  expect(copies()).toHaveLength(1)
  tick(second, '1')
  expect(copies()).toEqual([])
})

test('who looks at the temporary work and chooses none has entered nothing', async () => {
  const { draft, add } = await form()
  add('workInfo02List')
  await settled()
  // The picker is closed with an empty choice, which must not count as an entry of the user.
  await settled(feedback.popups.at(-1)!.done([]))
  expect(entriesOf(draft.form)).toEqual([])
})

test('a dispatch that was added and left empty is not sent', async () => {
  const { draft, add, save: send } = await form()
  for (let count = 0; count < 2; count++) add('secondSchedulingList')
  // Only the second of the two added rows gets a text. The match below also checks the length, so
  // the empty row must be missing.
  draft.form.secondSchedulingList![1].content = '调度令'
  await send('0')
  expect(askedAll(save).at(-1)?.json.secondSchedulingList).toMatchObject([{ content: '调度令' }])
})

test('what is typed into unfinished work changes its copy for the next day, until that copy is edited', async () => {
  const { draft, sections, add, save: send } = await form()
  for (let count = 0; count < 2; count++) add('workInfo01List')
  const fields = sections[0].field.rows!.fields
  const write = (row: object, key: string, text: string) =>
    enter(
      fields.find(one => one.key === key)!,
      row as Record<string, unknown>,
      text,
    )
  // The form brings two routine rows of its own; the added ones come after them.
  const [first, second] = draft.form.workInfo01List!.slice(2)
  for (const row of [first, second]) write(row, 'workCompletion', '0')
  // The text grows in two steps, as in typing. The copy has to follow each step without a second
  // one appearing.
  for (const typed of ['巡', '巡视']) write(first, 'workContent', typed)
  write(second, 'workContent', '消缺')
  const copies = () => draft.form.nextWorkInfo01List!.slice(1)
  const carried = () => new Set(copies().map(row => row.workContent))
  expect(carried()).toEqual(new Set(['巡视', '消缺']))

  // The copy is edited itself here. From then on it keeps its text, while the copy of the other
  // row still follows its source.
  copies().find(row => row.workContent === '消缺')!.workContent = '消缺：补装销钉'
  write(second, 'workContent', '消缺二处')
  write(first, 'workContent', '巡视通道')
  expect(carried()).toEqual(new Set(['巡视通道', '消缺：补装销钉']))
  await send('0')
  // One row that stood there from the start and the two copies make three.
  expect(askedAll(save)[0].json.nextWorkInfo01List).toHaveLength(3)
})

test("a trip's tower is chosen after its line, and emptied when the line changes", async () => {
  const { draft, add, cell } = await form()
  add('materialTripList')
  // No line is chosen yet, so this asks for the line and no picker opens; that is why it can be
  // awaited, unlike the calls below.
  await fill(...cell('materialTripList', 'towerSt'))
  expect(question()?.title).toBe('请先选择该线路名称！')
  for (const [member, search] of [
    ['lineId', '东山'],
    ['towerSt', '012'],
  ]) {
    // Not awaited, because it waits for the picker that `take` answers in the next line.
    void fill(...cell('materialTripList', member))
    await take(search)
  }
  expect(draft.form.materialTripList).toMatchObject([{ lineId: 'l-ds', towerSt: 'l-ds-012', towerNoSt: '012' }])
  void fill(...cell('materialTripList', 'lineId'))
  await take('泰泉')
  // A tower belongs to its line, so both its id and its number are emptied with the change.
  expect(draft.form.materialTripList).toMatchObject([{ lineId: 'l-tq', towerSt: '', towerNoSt: '' }])
})

test('an edited log keeps its id also when its form comes without one', async () => {
  const [{ id, ...log }] = logs(client.world)
  Object.assign(log, { status: '0', signList: [{ name: '何静', filePath: '' }] }) // signed, and then withdrawn
  // The detail is answered without an id; the one from the opened item is the only one the save
  // can use.
  answer('GET /jjbPlanLog/jjbAppForm', () => yes(log, '1'))
  signIn('sunhao')
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ item: { ...log, id } }))
  await ctrl.save('0')
  expect(askedAll(save)[0].json.id).toBe(id)
})

test('a remark goes to its work also when a colleague has ticked that meanwhile', async () => {
  signIn('sunhao')
  logs(client.world)[0].status = '0'
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ item: { id: 'log-1' } }))
  enterInto(ctrl.draft.form.workInfo01List![0], { remarks: '已报调度' })
  // The colleague changes another member of the same row after the form was read. The save must
  // keep both changes and not write the old tick back.
  logs(client.world)[0].workInfo01List![0].workCompletion = '0'
  await ctrl.save('0')
  expect(logs(client.world)[0].workInfo01List![0]).toMatchObject({ remarks: '已报调度', workCompletion: '0' })
})

test('who submits a log reads first what a colleague has written into it, and is asked nothing else', async () => {
  signIn('sunhao')
  const [log] = logs(client.world)
  log.status = '0'
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ item: { id: 'log-1' } }))
  enterInto(ctrl.draft.form.workInfo01List![0], { remarks: '已报调度' })
  log.riskControlList = [{ content: '鱼塘' }]
  // The first attempt submits nothing: it takes the colleague's row into the form and tells which
  // part has changed.
  await ctrl.save('1')
  expect(question()?.text).toBe('该记录刚被修改（便携式在线监测风险管控点），请核对后重新提交')
  expect([log.status, ctrl.draft.form.riskControlList]).toEqual(['0', [{ content: '鱼塘' }]])
  // the server's own members
  Object.assign(log, { updateDate: '2030-01-05 08:00:00', materialOpList: null })
  await ctrl.save('1')
  expect(log).toMatchObject({ status: '1', riskControlList: [{ content: '鱼塘' }] })
})

// A submitted log can still be withdrawn by hand, but one that is signed cannot, so the two texts
// differ. In both cases no save is sent.
test.each([
  [{ status: '1' }, '该日志已提交，请先撤回再修改。'],
  [
    { status: '1', signList: [{ name: '何静', filePath: '' }] },
    '该日志已由接班人签名，不能再改，请核对。此页的内容离开后将清除。',
  ],
])('a log that a colleague has submitted meanwhile is not taken back by a save: %o', async (meanwhile, told) => {
  signIn('sunhao')
  const [log] = logs(client.world)
  log.status = '0'
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ item: { id: 'log-1' } }))
  Object.assign(log, meanwhile)
  await ctrl.save('0')
  expect([question()?.text, askedAll(save)]).toEqual([told, []])
})

test('a row that is corrected after a lost answer and a restart stands in the log once', async () => {
  logs(client.world)[0].status = '0'
  // Each call stands for a new start of the app. The second one finds the draft resumed, adds no
  // row and corrects the last one instead.
  async function corrected(content: string) {
    signIn('sunhao')
    const ctrl = await opened(() => jjbPlanLogAddCtrl({ item: { id: 'log-1' } }))
    const { field } = ctrl.sections.find(one => one.field.key === 'keepElecList')!
    if (!ctrl.draft.resumed) addRow(field, ctrl.draft.form)
    enterInto(rowsOf(field, ctrl.draft.form).at(-1)!, { content })
    await ctrl.save('0').catch(() => {})
  }
  const before = logs(client.world)[0].keepElecList?.length ?? 0
  loseAnswers(save)
  await corrected('医院保店')
  answer(save)
  await corrected('医院保电')
  const rows = logs(client.world)[0].keepElecList!
  // The first save had arrived with the wrong text. Were the row not recognised as the same, the
  // log would now have two more rows than before.
  expect([rows.length, rows.at(-1)!.content]).toEqual([before + 1, '医院保电'])
})

test('the day has one log: who saves his after a colleague is told, and his own is written over after a lost answer', async () => {
  signIn('sunhao')
  const life = newLife()
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ dutyDateStr: getNowDate() }), life)
  enterInto(ctrl.draft.form.workInfo01List![0], { remarks: '已报调度' })
  // A colleague's log for the same day appears after the form was opened.
  logs(client.world).unshift({ ...logs(client.world)[1], dutyDate: getNowDate(), createName: '何静', signList: [] })
  await ctrl.save('1')
  expect(question()?.text).toBe('何静已填写该日的交接班日志，您填写的内容无法保存，离开后将清除。')
  // Nothing was sent, and the user's entries are still kept while the page is open; they go when
  // the holds let him leave.
  expect([askedAll(save), recordsBegun()]).toEqual([[], 1])
  for (const mayLeave of life.holds) expect(await mayLeave()).toBe(true)
  expect(recordsBegun()).toBe(0)

  logs(client.world).shift()
  // With the colleague's log gone, this save arrives unanswered. The log that the next save finds
  // for the day is his own, and must not be told as somebody else's.
  loseAnswers(save)
  await ctrl.save('1').catch(() => {})
  answer(save)
  await ctrl.save('1')
  expect(toasts().at(-1)).toBe('提交成功!')
})

test('a new log goes out also where the server fails to say whether the day has one', async () => {
  signIn('sunhao')
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ dutyDateStr: getNowDate() }))
  // The check whether the day has a log is a help only; its failure must not keep the user's log
  // back.
  answer('GET /jjbPlanLog/findJjbPlanLogList', () => new Reply(500))
  await ctrl.save('1')
  expect(askedAll(save)).toHaveLength(1)
})

test('a new log that arrived unanswered, and is signed, is not sent again', async () => {
  signIn('sunhao')
  const ctrl = await opened(() => jjbPlanLogAddCtrl({ dutyDateStr: getNowDate() }))
  loseAnswers(save)
  await ctrl.save('1').catch(() => {})
  answer(save)
  // The lost save had put the log at the front of the world, and it is signed before the second
  // attempt. That attempt reports success without sending again.
  logs(client.world)[0].signList = [{ name: '何静', filePath: '' }]
  await ctrl.save('1')
  expect([toasts().at(-1), askedAll(save).length]).toEqual(['提交成功!', 1])
})

test('a refused log stays on the tablet; it goes out without its empty rows', async () => {
  const first = await form()
  first.add('keepElecList')
  first.add('keepElecList')
  enter(...first.cell('keepElecList', 'content'), '医院保电')
  // The server refuses here, so the entries must outlive the form that is left below.
  answer(save, () => no('保存失败'))
  await first.save('1')
  first.leave()
  answer(save)
  // A new form for the same day resumes the draft. Of its two added rows only the one with a text
  // is sent, and after the success the next form starts fresh.
  await (await form()).save('1')
  expect(logs(client.world)[0]).toMatchObject({ status: '1', keepElecList: [{ content: '医院保电' }] })
  expect((await form()).draft.resumed).toBe(false)
})

test('a stored row goes back also when the form shows none of its members', async () => {
  // `riskPoint` is not among the shown members, so the row looks empty in the form; it is a stored
  // one and must not be dropped like an added empty row.
  const riskControlList = [{ id: 'risk-1', riskPoint: '跨越高铁' }]
  answer('GET /jjbPlanLog/jjbAppForm', () => yes({ dutyDate: '2030-01-05', riskControlList }))
  await (await form()).save('0')
  expect(askedAll(save)[0].json).toMatchObject({ riskControlList })
})

/**
 * Opens the page as the officer who takes over, with a picture put in place of a drawn one. An
 * `item` in `more` replaces the default item as a whole.
 */
async function signaturePage(more: Partial<LogSignatureParams> = {}) {
  signIn('hejing')
  const ctrl = await opened(() => jjbPlanLogSignatureCtrl({ tablet: false, item: { id: 'log-1' }, ...more }))
  ctrl.image.value = 'data:image/png;base64,AA'
  return ctrl
}
// Signing takes two requests, the picture and then its entry on the log. Each is made to fail in
// two ways, and each failure has its own text.
test.each([
  ['POST /jjbPlanLog/signSave', silence, '保存签名失败'],
  ['POST /jjbPlanLog/signSave', () => no(''), '保存签名失败!'],
  ['GET /jjbPlanLog/savePlanLogSig', () => no('', '0'), '保存签名失败!'],
  ['GET /jjbPlanLog/savePlanLogSig', () => new Reply(500), '系统错误，请稍后再试!'],
])('after a failure of %s the signature can be sent again', async (key, reply, text) => {
  const ctrl = await signaturePage()
  // it is no record of his own that he would lose
  expect(recordsBegun()).toBe(0)
  answer(key, reply)
  await ctrl.saveSignature().catch(() => {})
  expect(question()?.text ?? toasts()[0]).toEqual(text)
  // A loading overlay left behind would block the screen for the second attempt.
  expect(feedback.overlays).toEqual([])
  answer(key)
  await ctrl.saveSignature()
  expect(shownScreen()?.name).toBe('dshwjlistDangerRecord')
  expect(question()?.text).toBe('交接班已完成')
  expect(askedAll('POST /jjbPlanLog/signSave')[0].timeout).toBe(120_000)
})

test('a signature whose answer got lost stands on the log once, and its page closes', async () => {
  const ctrl = await signaturePage()
  const key = 'GET /jjbPlanLog/savePlanLogSig'
  loseAnswers(key)
  await ctrl.saveSignature().catch(() => {})
  answer(key)
  await ctrl.saveSignature()
  expect(question()?.text).toBe('签名已保存')
  // The second attempt finds the signature on the log, so neither of the two requests is repeated.
  expect([askedAll(key), askedAll('POST /jjbPlanLog/signSave')].map(all => all.length)).toEqual([1, 1])
  expect(shownScreen()?.name).toBe('dshwjlistDangerRecord')
})

test('who signs a log has read it: one that was withdrawn and corrected meanwhile is shown to him first', async () => {
  const ctrl = await signaturePage()
  logs(client.world)[0].workInfo01List![0].remarks = '告警两条未处理'
  await ctrl.saveSignature()
  // The first attempt only reads the log anew and shows it, without uploading the picture. The
  // second is sent, since the user has then seen the remark.
  expect(question()?.text).toBe('该记录刚被修改，请核对后重新提交')
  expect(askedAll('POST /jjbPlanLog/signSave')).toEqual([])
  expect(JSON.stringify(ctrl.sections.value)).toContain('告警两条未处理')
  await ctrl.saveSignature()
  expect(logs(client.world)[0].signList).toMatchObject([{ name: '何静' }])
})

test('a signature that did not go out does not come back under a log that was written anew since', async () => {
  const params = { item: { id: 'log-1' }, tablet: false }
  const page = {
    as: 'hejing',
    state: 'jjbPlanLogSignature',
    params,
    open: () => jjbPlanLogSignatureCtrl(params),
    fill: () => {},
    entered: () => {},
  } as const
  const { ctrl } = await open(page)
  ctrl.image.value = 'data:image/png;base64,AA'
  // Without a network the signature is left unsent, and the client then ends with it. By the next
  // start the log has changed, so the old picture must not be offered under the new text.
  client.network = 'none'
  await ctrl.saveSignature().catch(() => {})
  await settled()
  endClient()
  client.network = 'wifi'
  logs(client.world)[0].workInfo01List![0].remarks = '告警两条未处理'
  expect((await open(page)).ctrl.image.value).toBe('')
  expect(question()?.text).toBe('该记录已处理或重新提交，您填写的内容没有提交，请核对。')
})

test('a log that was withdrawn while its signature was drawn cannot be signed, and does not wait for the user', async () => {
  const ctrl = await signaturePage()
  expect(ctrl.signable.value).toBe(true)
  logs(client.world)[0].status = '0'
  await ctrl.saveSignature()
  expect(question()?.text).toBe('该记录刚被修改，请核对后重新提交')
  // The picture is thrown away too, as it was drawn for a log that is no longer handed over.
  expect([ctrl.signable.value, ctrl.image.value]).toEqual([false, ''])
  expect(whoseTurn(ctrl.steps.value)).toBe('等待 孙浩 交班')
})

test.each([
  ['log-1', true], // 孙浩 has handed it over, and nobody has signed
  ['log-2', false], // her own
  ['log-3', false], // she has signed it
])('from the list of logs, 何静 can sign %s: %s', async (id, isSignable) => {
  expect((await signaturePage({ item: { id, flag: true } })).signable.value).toBe(isSignable)
})

test('where a log comes without its signatures, the user is asked whether his has arrived', async () => {
  const ctrl = await signaturePage()
  const key = 'GET /jjbPlanLog/savePlanLogSig'
  answer(key, () => new Reply(500))
  await ctrl.saveSignature().catch(() => {})
  // The detail has no `signList`, so it cannot show whether the failed request arrived. The page
  // then offers the choice to the user and does not send by itself.
  answer('GET /jjbPlanLog/findPlanLogDetail', () => yes({ id: 'log-1', status: '1' }, '1'))
  await settled(ctrl.saveSignature())
  expect(askedAll(key)).toHaveLength(1)
  expect(sheet()).toContain('没有成功，再次提交')
})

// The other signature tests end on the list of open records with a question; here the page goes to
// `index` and stays silent.
test('opened with `tiaozhuanflag`, the page of a tablet leads home after the signature, without a message', async () => {
  await (await signaturePage({ tablet: true, item: { id: 'log-1', tiaozhuanflag: true } })).saveSignature()
  expect(shownScreen()?.name).toBe('index')
  expect(question()).toBeUndefined()
})

/*
 * Drives the plan list, the tower list, the form and the details of a supervision detection
 * through their controllers, with a test client in place of server, phone and user. A test opens a
 * controller, acts on it, and then reads the requests that went out and the questions, toasts and
 * screens that came up. What one form saves is there for the next one opened in the same test, so
 * the order of saving, leaving, signing in and opening again makes the scenario. answer() with a
 * function replaces the reply to one request; without one it brings the usual reply back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { gotoNamed, stack } from '@/core/screens'
import { enterInto } from '@/kit/form/entries'
import { enter } from '@/kit/form/fields'
import { chooseFormLeft, formsBegun } from '@/domain/local/waiting'
import { storeSupervisionPlan, supervisionPlans } from '@/domain/local/supervision'
import { noteOffered } from '@/domain/local/withdrawnPlans'
import { no, yes } from '../../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  holdAnswers,
  localFile,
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
  toasts,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { jsjdDayPatrolDetailsCtrl } from './jsjdDayPatrolDetails'
import { type JianCeParams, jsjdDayPatrolJianCeCtrl } from './jsjdDayPatrolJianCe'
import { jsjdDayPlanListCtrl, jsjdDayPlanListOfflineCtrl } from './jsjdDayPlanList'
import { jsjdDayTowerPatrolCtrl } from './jsjdDayTowerPatrol'
import type { PlanTower } from './requests'

const plans = 'GET /jsjdPlanDay/jsjdDayPlanList'
const towers = 'POST /jsjdPlanDay/getJsjdTowerPatrolList'
const upload = 'POST /jsjdPlanDay/upload'
const save = 'POST /jsjdPlanDay/savePatrolRecord'
beforeEach(() => void signIn('liwei'))
/**
 * The numbers of towers may come as numbers or as text. The done ones are the text '3' here, which
 * the controller converts before it counts 8 - 3 = 5 towers to do.
 */
const plan = { id: 'jd-2', projectName: '红外测温', planType: '2', towerNumbers: 8, yxsTowerNums: '3' }
const towerList = () => opened(() => jsjdDayTowerPatrolCtrl({ item: plan }))
/**
 * A negative `at` counts from the end, as Array.at does. open() does not wait for the distance
 * check it starts, so the form or the refusal is there only after settled().
 */
async function tap(screen: ReturnType<typeof jsjdDayTowerPatrolCtrl>, at: number) {
  await screen.open(screen.rows.at(at)!)
  await settled()
}
/**
 * The page is part of the id, as in '1-0' and '2-0': a tower's id is the key of its row, and two
 * pages must not share keys.
 */
const rowsOf = (count: number, page: string) => Array.from({ length: count }, (_, at) => ({ id: `${page}-${at}` }))

test('plans open on the tab that was chosen last, end after an empty page, and open their towers on that tab', async () => {
  context.onclickType = '2'
  answer(plans, ({ pageNo }) => yes(pageNo === '1' ? rowsOf(10, pageNo) : undefined, '1'))
  const screen = await opened(jsjdDayPlanListCtrl)
  // Three calls bring just one more request: page 1 has ten rows and counts as full, page 2 has
  // none and ends the list.
  for (let turn = 0; turn < 3; turn++) await screen.list.loadMore()
  expect(askedAll(plans).map(({ params }) => params)).toEqual(
    ['1', '2'].map(pageNo => ({ pageNo, userId: 'u-liwei', status: '2' })),
  )
  // Opening a plan hands its tab on to the towers: their list falls back to '1' where no tab is
  // set, so status '2' in the request shows the handover. pageNum holds the page size of ten; the
  // page itself goes out as currentPage.
  await screen.open(screen.rows[0])
  await towerList()
  expect(asked(towers)).toMatchObject({ status: '2', planDayId: 'jd-2', planType: '2', pageNum: '10' })
})

test('without signal everybody sees his own plans only', async () => {
  const nothing = { towers: [], parameters: [], values: [] }
  // A plan is stored for whoever is signed in at that moment, hence the changes of user between
  // the two calls.
  await storeSupervisionPlan({ id: 'mine', planType: 1, companyName: '一班' }, nothing)
  signIn('wangfang')
  await storeSupervisionPlan({ id: 'hers' }, nothing)
  signIn('liwei')
  const screen = await opened(jsjdDayPlanListOfflineCtrl)
  await vi.waitFor(() =>
    expect(screen.rows).toMatchObject([{ id: 'mine', companyName: '一班', orderColor: '#276569' }]),
  )
  expect(screen.look(screen.rows[0]).lines).toContain('仅供查看，检测需联网')
  // The empty list stands for a server that offers this user no plan any more. His stored plan
  // stays listed, but is marked as gone.
  await noteOffered(supervisionPlans, { user_id: context.user.id }, [])
  await screen.list.restart()
  expect(screen.look(screen.rows[0]).right).toBe('线上已无此待办')
})

test('each page of towers is asked for from where the user stands, and one without rows takes none away', async () => {
  // The second page has status '1', a success for this request, but no rows. The list keeps its
  // ten, and as 0 rows are not a full page it ends without counting as failed.
  answer(towers, ({ currentPage }) => (currentPage === '1' ? yes(rowsOf(10, '1'), '1') : { status: '1' }))
  const screen = await towerList()
  // The position is asked for again with each page, so a move between two pages has to show in the
  // second request.
  client.fix = { ...client.fix, latitude: 36.7 }
  await screen.list.loadMore()
  expect(askedAll(towers).map(({ params }) => Number(params.latitudeBaidu))).toEqual([36.66, 36.7])
  expect(screen.rows.length).toBe(10)
  expect(screen.list.more).toBe(false)
  expect(screen.list.failed).toBe(false)
})

test('only a tower within reach opens its form, whose submit moves the counts', async () => {
  const screen = await towerList()
  expect(screen.counts).toEqual({ 1: 5, 2: 3 })
  await tap(screen, -1)
  expect(question()!.title).toBe('杆塔检测')
  expect(question()!.text).toMatch(/^您距离杆塔/)
  expect(shownScreen()).toBeUndefined()
  await tap(screen, 0)
  expect(shownScreen()!.params.item).toMatchObject({ towerId: 'l-qd-001', projectName: '红外测温' })
  // Answers the list's ask() as if one submission had finished three towers: the done ones go from
  // 3 to 6, and 8 - 6 = 2 are left to do.
  await settled(shownScreen()!.params.answer({ patrolRecordId: 'r1', finished: 3 }))
  expect(screen.counts).toEqual({ 1: 2, 2: 6 })
})

test('a form that was opened by its list is named after its tower among the unsent records', async () => {
  const screen = await towerList()
  await tap(screen, 0)
  const { item, answer } = shownScreen()!.params
  const { draft } = await opened(() => jsjdDayPatrolJianCeCtrl({ item, answer }))
  enterInto(draft.form, { instructions: '接头发热' })
  await settled()
  await settled(chooseFormLeft(formsBegun()))
  expect(sheet()).toEqual([expect.stringContaining(item.towerName)])
})

test('a tab counts its towers once they are all there: a colleague may have finished some since the plan was read', async () => {
  // The first page is full, so the counts stay at the plan's 20 - 3 = 17 and 3. The second ends
  // the list with 2 rows: (2 - 1) * 10 + 2 = 12 to do, which leaves 20 - 12 = 8 done.
  answer(towers, ({ currentPage }) => yes(rowsOf(currentPage === '1' ? 10 : 2, currentPage), '1'))
  const screen = await opened(() => jsjdDayTowerPatrolCtrl({ item: { ...plan, towerNumbers: 20 } }))
  expect(screen.counts).toEqual({ 1: 17, 2: 3 })
  await screen.list.loadMore()
  expect(screen.counts).toEqual({ 1: 12, 2: 8 })
})

test('a form opens only while the user is still at his list', async () => {
  const { ctrl: screen, leave } = openScreen(() => jsjdDayTowerPatrolCtrl({ item: plan }))
  await settled()
  // Not awaited, so that leave() comes while position and distance are still being asked for. The
  // answer then finds the list no longer shown, and opens nothing.
  const opening = tap(screen, 0)
  leave()
  await opening
  expect(shownScreen()).toBeUndefined()
})

test('who taps on another tower while the server measures the distance gets that one, and once', async () => {
  const screen = await towerList()
  const gate = 'GET /jsjdPlanDay/checkJsjdDistanceFromTower'
  const measure = client.answers[gate]
  const waiting: (() => void)[] = []
  // Holds each distance check until its resolver in `waiting` is called, and then passes on the
  // usual answer.
  answer(gate, async (...call) => {
    await new Promise<void>(resolve => waiting.push(resolve))
    return measure(...call)
  })
  // Row 0 is given up for row 1, and the third tap returns at once because row 1 is already
  // awaited. When the checks are released, the answer for row 0 no longer matches the awaited id
  // and is dropped.
  for (const at of [0, 1, 1]) await tap(screen, at)
  const marks = () => screen.rows.map(row => screen.look(row).right === '正在核对距离...')
  expect(marks().slice(0, 3)).toEqual([false, true, false])
  waiting.forEach(release => release())
  await settled()
  expect(stack.map(({ params }) => params.item)).toMatchObject([{ id: screen.rows[1].id }])
  expect(marks()).not.toContain(true)
})

test('a tower goes on with its record also while the list could not be renewed', async () => {
  const screen = await towerList()
  // From here on the list cannot be read again, so changes in its rows come from noteRecord alone.
  // With finished 0 the row gets status '1' and the record's id, which the second tap must pass
  // on; with finished 1 the row is removed.
  answer(towers, silence)
  for (const finished of [0, 1]) {
    await tap(screen, 0)
    if (finished) expect(shownScreen()!.params.item).toMatchObject({ status: '1', patrolRecordId: 'r1' })
    await settled(shownScreen()!.params.answer({ patrolRecordId: 'r1', finished }))
  }
  expect(screen.rows.map(row => row.towerId)).not.toContain('l-qd-001')
})

/** The form of a tower as the list has it now. */
async function formAt(towerId = 'l-qd-001') {
  // A new list is opened each time, so the item carries the status and the record id that the
  // server has now, also after a save by another user.
  const item: PlanTower = (await towerList()).rows.find(row => row.towerId === towerId)!
  const answered = vi.fn()
  const { ctrl, leave } = openScreen(() => jsjdDayPatrolJianCeCtrl({ item, addr: '泉东路', answer: answered }))
  // A load that fails must not end the helper: the tests of such loads look at the state and the
  // question instead.
  await ctrl.state.again().catch(() => {})
  // The second parameter is chosen from a list, so its value '0' goes with the text '晴' under
  // name_. No detectionResult is set: a test that finds one knows that it came from elsewhere.
  const fill = (instructions = '正常') =>
    enterInto(ctrl.draft.form, { 'value_jd-2-1': '36.5', 'value_jd-2-2': '0', 'name_jd-2-2': '晴', instructions })
  return { ...ctrl, photos: ctrl.draft.photos, answered, fill, leave }
}
/** Somebody has saved a record of the first tower, and closed it. */
async function saveFirst() {
  const { fill, saveRecord, leave } = await formAt()
  fill()
  await saveRecord('1')
  leave()
}
/**
 * One entry for each request, in their order and with refused ones included: sent()[1] is the
 * second request, not necessarily a second record.
 */
const sent = () => askedAll(save).map(({ json }) => json.JsjdPatrolRecord)

test('the first empty parameter is named, and a record needs words or a photo', async () => {
  const { saveRecord, fill } = await formAt()
  await saveRecord('1')
  // Fills the parameters but gives neither words nor a photo, so this save gets past the required
  // fields and stops at the next check.
  fill('')
  await saveRecord('1')
  expect(feedback.overlays.map(one => one.text)).toEqual(['实测值不可为空！', '检测说明和检测照片不可都为空！'])
  expect(sent()).toEqual([])
})

test('there is no form without the parameters', async () => {
  answer('GET /offLineJsjdDay/offLineTowers', () => no('计划不存在', '0'))
  expect((await formAt()).state.ready).toBe(false)
  expect(question()!.text).toBe('计划不存在')
})

test('a saved record comes back with its values and photos, and is submitted for both circuits', async () => {
  const first = await formAt('l-qd-005')
  first.fill()
  await first.photos.put(localFile('a.jpg'))
  await first.saveRecord('1')
  first.leave()
  expect(first.answered).toHaveBeenCalledWith({ patrolRecordId: sent()[0].id, finished: 0 })
  expect(sent()[0]).toMatchObject({ status: '1', jixuFlag: '', currentPosition: '泉东路', firstMonthId: 'jm-1' })
  expect(sent()[0]).not.toHaveProperty('detectionResult')
  // The photo went up before the record, so the record's id must exist before the server has the
  // record, and both requests must carry the same one.
  expect(asked(upload)).toEqual({ patrolRecordId: sent()[0].id, userId: 'u-liwei' })
  expect(client.files.size).toBe(0)

  const again = await formAt('l-qd-005')
  // resumed is false because the form is filled from the stored record and not from a draft.
  // formOf finds the values by the parameter's type and name, as a record does not hold the
  // parameters' ids.
  expect(again.draft).toMatchObject({ resumed: false, form: { 'value_jd-2-1': '36.5', 'name_jd-2-2': '晴' } })
  expect(again.photos.photos[0].preview).toMatch(/static\/upload\/jsjd\/n-/)
  // Submitting keeps the id, and jixuFlag '1' says that the server has the record already. The
  // other circuit on the structure goes along in ttshList, so this one submission finishes two
  // towers.
  await again.saveRecord('2')
  expect(sent()[1]).toMatchObject({ id: sent()[0].id, status: '2', jixuFlag: '1', ttshList: [{ towerId: 'l-tq-247' }] })
  expect(again.answered).toHaveBeenCalledWith({ patrolRecordId: sent()[0].id, finished: 2 })

  const { facts, values, pictures } = await opened(() =>
    jsjdDayPatrolDetailsCtrl({ item: { ...sent()[1], patrolRecordId: sent()[1].id } }),
  )
  expect(facts.value.slice(0, 2).map(([, text]) => text)).toEqual([
    '220kV泉东线005号杆塔(辅)',
    '500kV泰泉I线247号杆塔(主)',
  ])
  expect(values.value).toEqual([
    ['实测值', '36.5'],
    ['天气', '晴'],
  ])
  expect(pictures.value.length).toBe(1)
})

test('a failed photo stops the save, and what has gone up is not sent again; a refused record begins anew', async () => {
  const { saveRecord, fill, photos, answered } = await formAt()
  fill()
  for (const name of ['a', 'b', 'c']) await photos.put(localFile(`${name}.jpg`))
  const uploading = client.answers[upload]
  // Only b.jpg gets no answer. The photos go before the record, so one that fails has to hold the
  // record back.
  answer(upload, (...asked) => (asked[2].files[0].name === 'b.jpg' ? silence() : uploading(...asked)))
  await saveRecord('2')
  expect(sent()).toEqual([])
  expect(question()!.title).toBe('上传图片')

  answer(upload)
  answer(save, () => no('保存失败'))
  await saveRecord('2')
  expect(toasts().at(-1)).toBe('保存失败!')
  // The files have to outlast the refusal, because the next save uploads them again.
  expect(client.files.size).toBe(3)
  expect(answered.mock.calls).toEqual([])
  answer(save)
  await saveRecord('2')
  await settled()
  // Each photo appears once under the refused id, though b failed at first, so a retry repeats
  // nothing that has arrived. After the refusal the record gets a new id, and all three go up
  // again to belong to it.
  const uploads = askedAll(upload).map(({ files, params }) => [files[0].name[0], params.patrolRecordId])
  const [refused, taken] = sent().map(one => one.id)
  expect(refused).not.toBe(taken)
  expect(uploads).toEqual([
    ...['a', 'b', 'c'].map(name => [name, refused]),
    ...['a', 'b', 'c'].map(name => [name, taken]),
  ])
  expect(answered.mock.calls).toEqual([[{ patrolRecordId: taken, finished: 1 }]])
  expect(client.files.size).toBe(0)
})

test('a record that a colleague has submitted is not written over from a list that still has it as saved', async () => {
  await saveFirst()
  // Taken before the colleague submits, so this row still has the record as saved when its form is
  // opened later.
  const listed = (await towerList()).rows.find(row => row.towerId === 'l-qd-001')!
  signIn('wangfang')
  await (await formAt()).saveRecord('2')
  signIn('liwei')
  const late = await opened(() => jsjdDayPatrolJianCeCtrl({ item: listed }))
  await late.state.again()
  expect(question()!.text).toBe('该记录已进入下一步，请从列表重新打开。')
  enterInto(late.draft.form, { 'value_jd-2-1': '40' })
  await late.saveRecord('2')
  expect(sent().map(one => one.detectionUser)).toEqual(['u-liwei', 'u-wangfang'])
})

test('who is overtaken by the submission of a colleague reads that his photos have gone up into it', async () => {
  await saveFirst()
  const late = await formAt()
  await late.photos.put(localFile('a.jpg'))
  const serves = client.answers[save]
  // Stores the record under the colleague's name and then falls silent. To the user his submission
  // seems lost, and the lookup finds a record that is submitted, but not by him. His photo went up
  // ahead under the same id, so it is part of that record.
  answer(save, (params, world, request) => {
    const record = { ...request.json.JsjdPatrolRecord, detectionUser: 'u-wangfang' }
    serves(params, world, { ...request, json: { JsjdPatrolRecord: record } })
    return silence()
  })
  await settled(late.saveRecord('2'))
  await tapSheet('再查一次')
  expect(question()!.text).toContain('您的照片已上传到该检测记录中')
})

test('who submits a saved record reads first what a colleague has measured since', async () => {
  await saveFirst()
  // Opened before the colleague saves, so this form still holds 36.5. The first submit sends
  // nothing and brings her 40 into the form; the second one goes out.
  const late = await formAt()
  signIn('wangfang')
  const hers = await formAt()
  enterInto(hers.draft.form, { 'value_jd-2-1': '40' })
  await hers.saveRecord('1')
  signIn('liwei')
  await late.saveRecord('2')
  expect(question()!.text).toMatch(/^该记录刚被修改（[^、]+），请核对后重新提交$/)
  expect(late.draft.form['value_jd-2-1']).toBe('40')
  expect(sent()).toHaveLength(2)
  await late.saveRecord('2')
  expect(sent().at(-1)).toMatchObject({ status: '2', detectionUser: 'u-liwei' })
})

test('a photo whose record was refused joins the one that a colleague has made of the tower since', async () => {
  answer(save, () => no('保存失败'))
  const first = await formAt()
  first.fill()
  await first.photos.put(localFile('a.jpg'))
  await first.saveRecord('1')
  expect(question()?.text).toContain('请返回列表')
  first.leave()
  answer(save)
  signIn('wangfang')
  const hers = await formAt()
  hers.fill('复测')
  enterInto(hers.draft.form, { detectionResult: '1' })
  await hers.saveRecord('1')
  hers.leave()
  signIn('liwei')
  const again = await formAt()
  // he has given no result: the one that the form shows is hers
  expect(question()?.text).toContain('您填写的内容（检测结果沿用原记录），提交后将覆盖原记录')
  expect(again.photos.photos).toHaveLength(1)
  await again.saveRecord('1')
  // The refused save put the photo under his own id. It goes up again under hers, because the form
  // now continues her record and the tower keeps a single one.
  expect(askedAll(upload).map(({ params }) => params.patrolRecordId)).toEqual([sent()[0].id, sent()[1].id])
  expect(sent().at(-1)!.id).toEqual(sent()[1].id)
  expect(client.files.size).toBe(0)
})

test('a draft with a reading opens with the time of that reading, one without with the present time', async () => {
  const times: string[] = []
  // Each entry is the hour of opening and the reading typed then. Words typed at 8 do not hold the
  // time, so the form opens at 9 with 09; the reading typed at 9 does, so at 15 it still opens
  // with 09. Characters 11 and 12 of the time are its hour.
  for (const [hour, value] of [
    [8, ''],
    [9, '36.5'],
    [15, ''],
  ] as const) {
    vi.setSystemTime(new Date(2026, 11, 21, hour))
    const { draft, fields, leave } = await formAt()
    times.push(draft.form.detectionTime)
    const field = fields.value.find(({ key }) => key === (value ? 'value_jd-2-1' : 'instructions'))!
    enter(field, draft.form, value || `${hour}点`)
    await settled()
    leave()
  }
  expect(times.map(time => time.slice(11, 13))).toEqual(['08', '09', '09'])
})

test('a temperature below zero keeps its sign', async () => {
  const { fields, draft } = await formAt()
  // fieldOf asks cleanNumber to keep a minus only where the parameter's unit is ℃, so the sign
  // depends on the unit that the server sends.
  enter(fields.value[0], draft.form, '-5.5')
  expect(draft.form['value_jd-2-1']).toBe('-5.5')
})

test.each([
  ['unchanged', undefined, '2026-12-21 13:00:00'],
  ['with another reading', '35.9', '2026-12-22 07:00:00'],
])('a saved record that is submitted %s the next day was measured at %s%s', async (_, value, time) => {
  // Saved at 13:00, opened the next day at 7:00 and submitted at 9:00. Without a change the saved
  // time stands; a new reading takes 7:00, when it was entered, and not the hour of submission.
  // Months count from 0, so 11 is December.
  vi.setSystemTime(new Date(2026, 11, 21, 13))
  await saveFirst()
  vi.setSystemTime(new Date(2026, 11, 22, 7))
  const { fields, draft, saveRecord } = await formAt()
  if (value) enter(fields.value[0], draft.form, value)
  await settled()
  vi.setSystemTime(new Date(2026, 11, 22, 9))
  await saveRecord('2')
  expect(sent().at(-1)).toMatchObject({ status: '2', detectionTime: time })
})

test('a detection in words alone that waits overnight is still one of its day', async () => {
  // Without parameters there is no reading whose time could be kept. The time of Monday's attempt
  // has to stay with the draft, or the submission on Tuesday would carry that morning's.
  answer('GET /offLineJsjdDay/offLineTowers', () => yes({ parametersList: [] }, '1'))
  vi.setSystemTime(new Date(2027, 0, 4, 15))
  const monday = await formAt()
  enterInto(monday.draft.form, { instructions: '正常' })
  client.network = 'none'
  await monday.saveRecord('2')
  monday.leave()
  client.network = 'wifi'
  vi.setSystemTime(new Date(2027, 0, 5, 8))
  await (await formAt()).saveRecord('2')
  expect(sent().at(-1).detectionTime).toBe('2027-01-04 15:00:00')
})

test('a record whose answer got lost is looked up, and saved once', async () => {
  const { saveRecord, fill, answered } = await formAt()
  fill()
  // The record arrives, but its answer does not. That must not appear as an error, and the lookup
  // must find the record instead of sending it twice.
  loseAnswers(save)
  await saveRecord('1')
  expect(feedback.overlays).toEqual([])
  answer(save)
  await tapSheet('再查一次')
  expect(sent()).toHaveLength(1)
  expect(answered).toHaveBeenCalledWith({ patrolRecordId: sent()[0].id, finished: 0 })
})

test('a detection that was put aside without signal is listed under its tower, and gone on with from the home', async () => {
  await tap(await towerList(), 0)
  const { item, answer: toList } = shownScreen()!.params
  const params = { item, answer: toList } as JianCeParams
  // Runs the controller in the life of the screen that the list has just opened, with that
  // screen's own parameters, so that it is the form the list has asked for.
  const { ctrl } = openScreen(() => jsjdDayPatrolJianCeCtrl(params), stack.at(-1)!.life)
  await settled()
  enterInto(ctrl.draft.form, { 'value_jd-2-1': '36.5', 'value_jd-2-2': '0', 'name_jd-2-2': '晴', instructions: '正常' })
  answer(save, silence)
  await ctrl.saveRecord('2')
  await tapSheet('先做别的')
  // Not awaited: it goes on only when the user has chosen in the two sheets that follow.
  void chooseFormLeft()
  await tapSheet(sheet()!.find(text => text.includes('001'))!)
  await tapSheet('继续填写')
  expect(shownScreen()).toMatchObject({ name: 'jsjdDayPatrolJianCe', params: { item: { id: params.item.id } } })
})

/** Opens what the user has not sent of the first tower, which is done. */
async function leftOver() {
  const list = await towerList()
  // The action for unsent content is offered under tab '2' alone, and only while a draft of the
  // tower is kept.
  await list.show('2')
  const row = list.rows.find(one => one.towerId === 'l-qd-001')!
  await settled(tapButton(list.actions(row), '未提交的内容'))
  const params = shownScreen()!.params as Parameters<typeof jsjdDayPatrolJianCeCtrl>[0]
  const { ctrl } = openScreen(() => jsjdDayPatrolJianCeCtrl(params))
  await ctrl.state.again()
  return ctrl
}

test('a submission whose answer got lost ends when it is taken up from the towers that are done', async () => {
  gotoNamed('jsjdDayPatrolJianCe')
  const { saveRecord, fill, leave } = await formAt()
  fill()
  // The submission arrives, so the server lists the tower as done while the phone still holds its
  // draft. Opening that draft must end it by a lookup; a second submission would show in sent().
  loseAnswers(save)
  await saveRecord('2')
  answer(save)
  leave()
  await leftOver()
  expect(toasts()).toContain('保存成功!')
  expect(sent()).toHaveLength(1)
})

test('the photos of a detection leave the phone also where the answer comes when its form is closed', async () => {
  gotoNamed('jsjdDayPatrolJianCe')
  const { saveRecord, fill, photos, leave } = await formAt()
  fill()
  await photos.put(localFile('a.jpg'))
  const reply = holdAnswers(save)
  // After thirty seconds of waiting the user turns away from the overlay and closes the form, with
  // the submission still unanswered. The file has to stay until reply() lets the answer in, as a
  // refused record would need it again.
  vi.useFakeTimers()
  const saved = saveRecord('2')
  await vi.advanceTimersByTimeAsync(30_000)
  feedback.overlays.at(-1)!.turnAway!()
  await saved
  leave()
  expect(client.files.size).toBe(1)
  await settled(reply())
  expect(toasts()).toContain('上次提交的记录已保存成功')
  expect(client.files.size).toBe(0)
})

test('what is left at a tower that a colleague has submitted since can be read, and does not go over his record', async () => {
  const first = await formAt()
  first.fill()
  await first.photos.put(localFile('his.jpg'))
  await settled()
  first.leave()
  signIn('wangfang')
  const hers = await formAt()
  hers.fill('复测正常')
  await hers.photos.put(localFile('hers.jpg'))
  await hers.saveRecord('2')
  hers.leave()
  signIn('liwei')
  const left = await leftOver()
  expect(question()!.text).toContain('仅供查看')
  expect(left.draft.form.instructions).toBe('正常')
  // a photo of hers could be deleted here from her record, and his would go up into it
  expect(left.draft.photos.photos.map(({ stored }) => !!stored)).toEqual([false])
  // Submitting from here must send neither his record nor his photo, because the tower already has
  // a submitted record of hers.
  await settled(left.saveRecord('2'))
  expect(sent().map(one => one.detectionUser)).toEqual(['u-wangfang'])
  expect(askedAll(upload).map(({ files }) => files[0].name)).toEqual(['hers.jpg'])
  await tapQuestion('确定')
})

test('who throws away his changes to a saved record goes on with that record', async () => {
  await saveFirst()
  const { draft, fill, saveRecord } = await formAt()
  fill('复测')
  // Discarding drops the changes, but not the tie to the saved record: the next submission must
  // carry its id and jixuFlag '1', or the tower would get a second record.
  await draft.discard()
  fill('复测正常')
  await saveRecord('2')
  expect(sent()[1]).toMatchObject({ id: sent()[0].id, jixuFlag: '1', instructions: '复测正常' })
})

test('photos that went up before their changes were thrown away are shown, and can be deleted', async () => {
  await saveFirst()
  const { draft, photos, saveRecord } = await formAt()
  await photos.put(localFile('a.jpg'))
  // The photo goes up before the record is refused, so the server holds it under the id of the
  // saved record. After discard() it is therefore shown as stored, and remove() has to ask the
  // server to delete it.
  answer(save, () => no('系统繁忙'))
  await saveRecord('2')
  await draft.discard()
  expect(question()!.text).toContain('请逐张删除')
  expect(photos.photos).toMatchObject([{ stored: true }])
  await photos.remove(photos.photos[0])
  expect(asked('GET /jsjdPlanDay/deletePic')).toBeDefined()
  expect(photos.photos).toEqual([])
})

test('a draft that was begun at a tower opens at that tower only', async () => {
  const first = await formAt()
  first.fill()
  await first.photos.put(localFile('a.jpg'))
  first.leave()
  // A draft's name is made of the plan's and the tower's id, so another tower of the same plan
  // must find nothing of it.
  const [other, same] = [await formAt('l-qd-002'), await formAt()]
  expect(other.draft.form.instructions).toBe('')
  expect(other.photos.photos).toEqual([])
  expect(same.draft.form.instructions).toBe('正常')
  expect(same.photos.photos.length).toBe(1)
})

test('a stored photo goes only when the server says so; a record that cannot be read keeps its id', async () => {
  const first = await formAt()
  first.fill()
  await first.photos.put(localFile('a.jpg'))
  await first.saveRecord('1')
  first.leave()
  await settled()
  const { photos, leave } = await formAt()
  // deletePic reports success as '0', while the details use '1'. Status '1' is thus a refusal
  // here, and has to leave the photo in the list.
  answer('GET /jsjdPlanDay/deletePic', () => ({ status: '1' }))
  await photos.remove(photos.photos[0])
  expect(question()!.text).toBe('网络不稳定，请重新删除!')
  expect(photos.photos.length).toBe(1)
  answer('GET /jsjdPlanDay/deletePic')
  await photos.remove(photos.photos[0])
  expect(photos.photos).toEqual([])
  leave()

  // The server refuses the details, so the form stays empty, but the row of the list still gives
  // the record's id. The save goes on under that id instead of beginning another record.
  answer('POST /jsjdPlanDay/jsjdDayPatrolDetails', () => no('记录不存在', '0'))
  const unread = await formAt()
  expect(unread.unread.value).toBe(true)
  expect(unread.draft.form.instructions).toBe('')
  unread.fill()
  await unread.saveRecord('1')
  expect(sent()[1]).toMatchObject({ id: sent()[0].id, jixuFlag: '1' })
})

test('what is entered while the saved record cannot be read empties nothing of it', async () => {
  await saveFirst()
  answer('POST /jsjdPlanDay/jsjdDayPatrolDetails', failure)
  const { draft, state } = await formAt()
  // Typed before the record could be read. The second load may fill only what the user has not
  // touched: his words stay, while reading and weather come from the record.
  enterInto(draft.form, { instructions: '复测' })
  answer('POST /jsjdPlanDay/jsjdDayPatrolDetails')
  await state.again()
  expect(draft.form).toMatchObject({ instructions: '复测', 'value_jd-2-1': '36.5', 'name_jd-2-2': '晴' })
})

test('a record that could not be read at first is saved with what it had, once it can be read', async () => {
  const first = await formAt()
  first.fill()
  enterInto(first.draft.form, { detectionResult: '1' })
  await first.saveRecord('1')
  first.leave()
  answer('POST /jsjdPlanDay/jsjdDayPatrolDetails', failure)
  const { fill, saveRecord } = await formAt()
  fill('复测')
  // Nothing may go out while the record's load has failed, since the form does not have the stored
  // result '1' and would empty it. fill() sets no result, so the one that is sent at last comes
  // from the record.
  await saveRecord('1')
  expect(sent()).toHaveLength(1)
  answer('POST /jsjdPlanDay/jsjdDayPatrolDetails')
  await saveRecord('1')
  expect(sent().at(-1)).toMatchObject({ instructions: '复测', detectionResult: '1' })
})

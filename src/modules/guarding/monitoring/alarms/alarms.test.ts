import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { sendWaiting } from '@/core/outbox'
import { goto, resumes } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { files } from '@/plugins/files'
import { no } from '../../../../../demo/answers'
import { orders } from '../../../../../demo/monitoring/alarms'
import {
  answer,
  asked,
  askedAll,
  client,
  halfAMinutePasses,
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
} from '../../../../../test/client'
import { labels, tapButton } from '../../../../../test/lists'
import { alarmPatrolCtrl, type AlarmPatrolParams } from './alarmPatrol'
import { alarmPatrolDetailCtrl } from './alarmPatrolDetail'
import { alarmPatrolListCtrl } from './alarmPatrolList'
import OrderHistory from './OrderHistory.vue'
import { shenheAlarmOrderCtrl } from './shenheAlarmOrder'

beforeEach(() => {
  vi.setSystemTime('2026-12-26T10:00:00')
  signIn('liwei')
})
const family = '/gdglAlarmPatrol'
const [counts, wubao, upload, disposal, approval] = [
  `GET ${family}/getOrderStatusNum`,
  `POST ${family}/alarmWubao`,
  `POST ${family}/upload`,
  `POST ${family}/alarmDisposal`,
  `POST ${family}/alarmApproval`,
]
const order = (id = 'alarm-2') => orders(client.world).find(one => one.id === id)!

const list = () => opened(alarmPatrolListCtrl)

test('the counts follow a false alarm and a reset, not a tab; a reset asks for this year', async () => {
  const screen = await list()
  expect(['0', '1', '2'].map(screen.badge)).toEqual(['8', '2', '2'])
  await screen.show('2')
  expect(context.alarmPatrolType).toBe('2')
  // two requests for each count: with and without the period
  expect(askedAll(counts)).toHaveLength(2)
  Object.assign(screen.filter!.form, { firstDateStr: '2026-05-01' })
  expect(askedAll(counts)).toHaveLength(2)
  await settled(screen.filter!.reset())
  const year = { firstDateStr: `${getNowDate().slice(0, 4)}-01-01`, endDateStr: getNowDate() }
  expect(asked(counts)).toEqual({ xunshiUser: 'u-liwei', ...year })
  expect(askedAll(counts)).toHaveLength(4)
  expect(asked(`GET ${family}/getAlarmPatrolList`)).toMatchObject({ orderStatus: '2', pageNo: '1', ...year })

  await screen.show('0')
  await tapButton(screen.actions(screen.rows[0]), '误报', '否')
  expect(askedAll(wubao)).toEqual([])
  const { deviceId, id, changjiaName, alarmPicPath } = screen.rows[0]
  await tapButton(screen.actions(screen.rows[0]), '误报', '是')
  expect(asked(wubao)).toEqual({ deviceId, id, changjiaName, alarmPicPath })
  expect(toasts()).toEqual(['提交成功!'])
  expect(screen.badge('0')).toBe('7')
  expect(askedAll(counts)).toHaveLength(6)
})

test('a list that is opened again the next day has the alarms of that day; what is to be done has no period', async () => {
  const alarms = `GET ${family}/getAlarmPatrolList`
  // in January, the disposals that were rejected in December are still to be done again
  for (const [day, firstDateStr] of [
    ['2026-12-26', '2026-01-01'],
    ['2027-01-01', '2026-01-01'],
    ['2027-04-05', '2027-01-01'],
  ]) {
    vi.setSystemTime(`${day}T10:00:00`)
    const screen = await list()
    await screen.show('0')
    expect(asked(alarms)).not.toHaveProperty('endDateStr')
    expect(screen.badge('0')).toBe(String(screen.rows.length))
    await screen.show('2')
    expect(asked(alarms)).toMatchObject({ firstDateStr, endDateStr: day })
    expect(asked(counts)).toMatchObject({ endDateStr: day })
    await screen.filter!.search()
  }
})

test('a list that is left open over New Year keeps the disposals that were rejected in December', async () => {
  vi.setSystemTime('2026-12-31T17:00:00')
  const screen = await list()
  await screen.show('2')
  vi.setSystemTime('2027-01-01T08:00:00')
  resumes.tell()
  await settled()
  expect(asked(`GET ${family}/getAlarmPatrolList`)).toMatchObject({
    firstDateStr: '2026-01-01',
    endDateStr: '2027-01-01',
  })
})

test('the detail sends a false alarm with the path of its picture encoded once, however often it is opened', async () => {
  const row = { ...order(), alarmPicPath: '/监拍/a b.jpg' }
  const encoded = '/%E7%9B%91%E6%8B%8D/a%20b.jpg'
  for (const _ of [1, 2]) {
    const ctrl = await opened(() => alarmPatrolDetailCtrl(row))
    answer(wubao, () => no('', '1'))
    await settled(ctrl.goWubao())
    await tapQuestion('是')
    expect(asked(wubao)!.alarmPicPath).toEqual(encoded)
    expect(toasts()).toEqual(['服务异常!'])
    expect(row.alarmPicPath).toBe('/监拍/a b.jpg')
  }
})

test.each([
  ['0', {}, '已处置,处置描述：已到现场', { rejected: false, disposals: 0, approvals: 0, open: true }],
  ['1', { result: '1' }, '已处置,处置描述：已到现场', { rejected: false, disposals: 1, approvals: 1, open: true }],
  ['2', { result: '2' }, '已处置,处置描述：已到现场', { rejected: true, disposals: 0, approvals: 1, open: true }],
  ['2', undefined, '暂未发现处置记录!', { rejected: false, disposals: 0, approvals: 0, open: false }],
])('on tab %s an order with %j says %s', async (tab, found, ticker, views) => {
  context.alarmPatrolType = tab
  const done = { disposalTimeStr: '2026-12-01', disposalPersonnelName: '李伟', disposalDescription: '已到现场' }
  const t = { ...done, ...found, disposalList: [done], approvalRecordsList: [{}] }
  for (const path of ['getLatestAlarm', 'getAlarmPatrolDetail'])
    answer(`GET ${family}/${path}`, () => (found ? { status: '1', t } : no('', '0')))
  const ctrl = await opened(() => alarmPatrolDetailCtrl(order()))
  const { history } = ctrl
  expect(history.ticker).toContain(ticker)
  expect({
    rejected: history.rejected,
    disposals: history.disposals.length,
    approvals: history.approvals.length,
    open: ctrl.open(),
  }).toEqual(views)
})

test('an approval reads as passed only where the server says so', () => {
  const page = document.createElement('div')
  createApp(OrderHistory, { approvals: [{ result: '1' }, { result: '2' }, {}] }).mount(page)
  expect(page.textContent).toBe('审批记录通过驳回')
})

test('the history of a tower opens only when there is one', async () => {
  const { ctrl } = openScreen(() => alarmPatrolDetailCtrl(order('alarm-2')))
  await ctrl.showDisposalDetail()
  expect(toasts()).toEqual(['暂未发现处置记录'])
  expect(feedback.popups).toEqual([])
  const done = openScreen(() => alarmPatrolDetailCtrl(order('alarm-3'))).ctrl
  await settled(done.showDisposalDetail())
  expect(feedback.popups[0].props.disposals).toHaveLength(1)
})

async function form(id = 'alarm-2') {
  goto('alarmPatrolList')
  goto('alarmPatrol', { item: order(id) })
  const { ctrl, leave } = openScreen(() => alarmPatrolCtrl({ item: order(id) }))
  await ctrl.draft.ready()
  return { ...ctrl, leave }
}
const noticed = () => feedback.overlays.at(-1)?.text

test('a disposal goes out after all its photos, under one id however often it is tried', async () => {
  const { draft, save } = await form()
  await settled(save(false))
  expect(noticed()).toBe('请输入处置描述！')
  draft.entered.disposalDescription = ' '
  await settled()
  for (const name of ['a.jpg', 'b.jpg', 'c.jpg']) await draft.photos.put(localFile(name))

  const takes = client.answers[upload]
  answer(upload, (...sent) => (sent[2].files[0].name === 'b.jpg' ? silence() : takes(...sent)))
  await settled(save(false))
  expect(question()?.title).toBe('上传图片')
  expect(askedAll(disposal)).toEqual([])
  await tapQuestion('确定')

  answer(upload, takes)
  await settled(save(false))
  const ids = new Set(askedAll(upload).map(seen => seen.params.relaId))
  expect([...ids]).toEqual([draft.id])
  expect(askedAll(upload).map(seen => seen.files[0].name)).toEqual(['a.jpg', 'b.jpg', 'c.jpg', 'b.jpg'])
  expect(order().disposals[0].fileList).toHaveLength(3)
  expect(asked(disposal)).toEqual({
    userId: 'u-liwei',
    id: 'alarm-2',
    'disposalRecords.id': draft.id,
    disposalPersonnel: 'u-liwei',
    disposalDescription: ' ',
  })
  // on a busy machine the notice of the first try becomes a toast after this one
  expect(toasts()).toContain('保存成功!')
  expect(shownScreen()?.name).toBe('alarmPatrolList')
  expect(client.files.size).toBe(0)
})

test('what was begun for one order waits there, and shows in no other', async () => {
  const first = await form()
  first.draft.entered.disposalDescription = '已劝离'
  await first.draft.photos.put(localFile('a.jpg'))
  await settled()
  first.leave()
  const other = await form('alarm-4')
  expect(other.draft.form.disposalDescription).toBe('')
  expect(other.draft.photos.photos).toEqual([])
  const again = await form()
  expect(again.draft.form.disposalDescription).toBe('已劝离')
  expect(again.draft.photos.photos).toHaveLength(1)
})

test('photos that went up by themselves after a failed save are those of the next', async () => {
  vi.spyOn(files, 'preview').mockImplementation(async file => {
    if (!client.files.has(file)) throw new Error('gone')
    return file
  })
  const first = await form()
  first.draft.entered.disposalDescription = '已劝离'
  await first.draft.photos.put(localFile('a.jpg'))
  answer(upload, () => no('上传失败'))
  await settled(first.save(false))
  await tapQuestion('确定')
  first.leave()
  answer(upload)
  await sendWaiting()

  const again = await form()
  await again.save(false)
  expect(toasts().at(-1)).toBe('保存成功!')
  expect(order().disposals[0].fileList).toHaveLength(1)
})

test('a disposal that goes out only the next day says when it was first sent, as its text may be newer', async () => {
  const { draft, save } = await form()
  draft.entered.disposalDescription = '现场无人'
  await draft.photos.put(localFile('a.jpg'))
  client.network = 'none'
  await save(false).catch(() => {})
  client.network = 'wifi'
  vi.setSystemTime('2026-12-27T08:00:00')
  await tapSheet('修改这条')
  draft.entered.disposalDescription = '今早已劝离'
  await settled(save(false))
  expect(asked(disposal)!.disposalDescription).toBe('今早已劝离；首次提交于 2026-12-26 10:00:00')
})

test('a disposal whose answer got lost is not made twice, and leads on to the hazard', async () => {
  const { draft, save } = await form()
  draft.entered.disposalDescription = '已劝离'
  await draft.photos.put(localFile('a.jpg'))
  loseAnswers(disposal)
  await expect(save(true)).rejects.toThrow()
  await save(true)
  expect(askedAll(disposal)).toHaveLength(1)
  expect(order().disposals).toHaveLength(1)
  const item = { id: 'l-qd-021', towerNo: '021', lineName: '220kV泉东线' }
  expect(shownScreen()).toMatchObject({ name: 'dangerReport', params: { item, imgItem: null, flightType: '0' } })
  expect(toasts()).not.toContain('保存成功!')
})

test('a disposal that turns out to have arrived when the form is opened again leads on to the hazard too', async () => {
  const first = await form()
  first.draft.entered.disposalDescription = '已劝离'
  await first.draft.photos.put(localFile('a.jpg'))
  loseAnswers(disposal)
  await first.save(true).catch(() => {})
  first.leave()
  await form()
  await settled()
  expect(shownScreen()?.name).toBe('dangerReport')
  expect(askedAll(disposal)).toHaveLength(1)
})

/** A colleague disposes of an order whose list or form is open here. */
function disposes(id: string, name: string) {
  const stored = order(id)
  const disposal = { id: `by ${name}`, towerId: stored.towerId, disposalPersonnelName: name, fileList: [] }
  stored.disposals.unshift({ ...disposal, disposalDescription: '已扑灭', disposalTimeStr: '2026-12-26 09:50' })
  stored.status = '1'
}
test('a disposal does not take up again unasked what a colleague has reported as a false alarm', async () => {
  const { ctrl } = openScreen(() => alarmPatrolCtrl({ item: order() }))
  await ctrl.draft.ready()
  ctrl.draft.entered.disposalDescription = '已劝离'
  await ctrl.draft.photos.put(localFile('a.jpg'))
  order().status = '2'
  await settled(ctrl.save(false))
  expect(question()?.text).toBe('该工单已结束，可能已被报为误报，仍要提交吗？')
  expect(askedAll(disposal)).toEqual([])
  await tapQuestion('仍要提交')
  expect(askedAll(disposal)).toHaveLength(1)
})
test.each([
  ['rejected, is disposed again without a question', true, [undefined, 1]],
  ["a colleague's, is not taken for a false alarm", false, ['该工单已由赵磊处置', 0]],
])('an order that has ended, its disposal %s', async (_, hadEnded, outcome) => {
  if (!hadEnded) disposes('alarm-2', '赵磊')
  order().status = '2'
  const { ctrl } = openScreen(() => alarmPatrolCtrl({ item: order(), hadEnded }))
  await ctrl.draft.ready()
  ctrl.draft.entered.disposalDescription = '已劝离'
  await ctrl.draft.photos.put(localFile('a.jpg'))
  await settled(ctrl.save(false))
  expect([question()?.text, askedAll(disposal).length]).toEqual(outcome)
})
test('what a colleague has disposed meanwhile is neither called a false alarm nor disposed again', async () => {
  const screen = await list()
  const mine = await form()
  mine.draft.entered.disposalDescription = '已劝离'
  await mine.draft.photos.put(localFile('a.jpg'))
  disposes('alarm-2', '赵磊')
  await mine.save(false)
  await tapQuestion('确定')
  expect(shownScreen()?.name).toBe('alarmPatrolList')
  await tapButton(screen.actions(screen.rows.find(({ id }) => id === 'alarm-2')!), '误报', '是')
  expect(await tapQuestion('确定')).toBe('该记录刚有变化，请核对后再操作。')
  expect(screen.rows.map(({ id }) => id)).not.toContain('alarm-2')
  expect([...askedAll(disposal), ...askedAll(wubao)]).toEqual([])

  // who has read the disposal in the details may add his own
  context.alarmPatrolType = '1'
  const ctrl = await opened(() => alarmPatrolDetailCtrl(order()))
  ctrl.goXunshi()
  const again = openScreen(() => alarmPatrolCtrl(shownScreen()!.params as AlarmPatrolParams)).ctrl
  await again.save(false)
  expect(order().disposals.map(one => one.disposalPersonnelName)).toEqual(['李伟', '赵磊'])
})

test('a rejected order is marked in the list, and can be disposed there; one that waits for its review cannot', async () => {
  const screen = await list()
  await screen.show('1')
  const shown = screen.rows.map(row => [row.lineName, screen.look(row).tone, labels(screen.actions(row))])
  expect(shown).toEqual([
    ['500kV泰泉I线', 'bad', ['处置']],
    ['220kV泉东线', undefined, []],
  ])
  const [rejected] = screen.rows
  expect(screen.look(rejected).lines, 'when it was raised').toContain(spokenTime(rejected.alarmTimeStr))
  await tapButton(screen.actions(rejected), '处置')
  expect(shownScreen()?.name, 'where he first reads why').toBe('alarmPatrolDetail')
})

test('who has lost the signal on his way to a rejected order can dispose it all the same', async () => {
  context.alarmPatrolType = '2'
  client.network = 'none'
  const { ctrl } = openScreen(() => alarmPatrolDetailCtrl({ ...order(), result: '2' }))
  await settled()
  expect([ctrl.state.ready, ctrl.open()]).toEqual([false, true])
})

test('a disposal that has arrived without an answer, and was rejected, is not what the next one is added to', async () => {
  const first = await form()
  first.draft.entered.disposalDescription = '已劝离'
  await first.draft.photos.put(localFile('a.jpg'))
  loseAnswers(disposal)
  await first.save(false).catch(() => {})
  first.leave()
  answer(disposal)
  await form()
  await settled()
  const again = await form()
  expect(again.draft.form.disposalDescription).toBe('')
  again.draft.entered.disposalDescription = '已立警示牌'
  await again.draft.photos.put(localFile('b.jpg'))
  await again.save(false)
  expect(order().disposals.map(one => one.disposalDescription)).toEqual(['已立警示牌', '已劝离'])
})

test('a disposal that comes while its order is reviewed is read before it is decided on', async () => {
  signIn('sunhao')
  const ctrl = await opened(() => shenheAlarmOrderCtrl(order('alarm-3')))
  ctrl.approvalOpinion.value = '照片不清'
  disposes('alarm-3', '赵磊')
  await ctrl.decide(false)
  expect(question()?.text).toBe('该工单有新的处置记录，请核对后再审核。')
  expect(askedAll(approval)).toEqual([])
  expect(ctrl.disposals()[0].disposalPersonnelName).toBe('赵磊')
  await tapQuestion('确定')
  await ctrl.decide(false)
  expect(asked(approval)).toMatchObject({ approvalOpinion: '照片不清' })
})

test('a review that a colleague has made meanwhile is not undone', async () => {
  signIn('sunhao')
  goto('shenheAlarmOrder', { item: order('alarm-3') })
  const ctrl = await opened(() => shenheAlarmOrderCtrl(order('alarm-3')))
  const { approvals } = order('alarm-3') as { approvals: object[] }
  approvals.unshift({ result: '1', approvalPersonnelName: '王芳' })
  await settled(ctrl.decide(true))
  expect(question()?.text).toBe('该记录已由王芳处理，您的提交未被采用。')
  expect(askedAll(approval)).toEqual([])
})

test('a disposal made since a rejection without an answer does not count as rejected too', async () => {
  signIn('sunhao')
  const ctrl = await opened(() => shenheAlarmOrderCtrl(order('alarm-3')))
  ctrl.approvalOpinion.value = '照片不清'
  loseAnswers(approval)
  await ctrl.decide(false).catch(() => {})
  disposes('alarm-3', '赵磊')
  await settled(ctrl.decide(false))
  expect(question()?.text).toBe('您上次提交的“驳回”已成功，之后该记录又回到本环节，请查看后重新办理。')
  expect(toasts()).not.toContain('已驳回！')
})

test('a reviewer rejects with a reason, and the lineman reads it', async () => {
  signIn('sunhao')
  goto('dshwjlistDangerRecord')
  goto('shenheAlarmOrder', { item: order('alarm-3') })
  const ctrl = await opened(() => shenheAlarmOrderCtrl(order('alarm-3')))
  expect(ctrl.disposals()).toHaveLength(1)
  await ctrl.decide(false)
  expect(shownScreen()?.name).toBe('shenheAlarmOrder')
  ctrl.approvalOpinion.value = '缺少警示牌照片'
  // the first answer gets lost: the order is asked before the decision would go out again
  loseAnswers(approval)
  await expect(ctrl.decide(false)).rejects.toThrow()
  answer(`GET ${family}/getAlarmPatrolDetail`, () => no('系统繁忙', '0'))
  halfAMinutePasses()
  await ctrl.decide(false)
  expect(sheet()).toEqual(['没有成功，再次提交', '已经成功', '先做别的'])
  answer(`GET ${family}/getAlarmPatrolDetail`)
  await ctrl.decide(false)
  expect(shownScreen()?.name).toBe('dshwjlistDangerRecord')
  expect(askedAll(approval)).toHaveLength(1)

  signIn('liwei')
  context.alarmPatrolType = '1'
  const { history } = await opened(() => alarmPatrolDetailCtrl(order('alarm-3')))
  expect(history).toMatchObject({ rejected: true, approvals: [{ approvalOpinion: '缺少警示牌照片' }] })
})

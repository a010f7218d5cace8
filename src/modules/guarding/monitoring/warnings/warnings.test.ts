import { beforeEach, expect, test, vi } from 'vitest'
import { closeChoices, tapChoice } from '../../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  loseAnswers,
  opened,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../../test/client'
import { tapButton } from '../../../../../test/lists'
import { createApp, h } from 'vue'
import { getNowDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { http } from '@/core/http'
import { goto, stack } from '@/core/screens'
import { fill } from '@/kit/form/fields'
import WidePicture from '../WidePicture.vue'
import { sfPictureInfoCtrl } from './lists'
import { warningDetailCtrl, type WarningDetailParams } from './warningDetail'

beforeEach(() => void signIn('wangfang'))
const list = 'GET /trans/shiShiYuJing'
const batch = 'POST /trans/plcl'

async function open() {
  goto('sfPictureInfo')
  const ctrl = await opened(sfPictureInfoCtrl)
  return ctrl
}

test('a reset loads nothing; the next search asks for today and for what nobody has handled', async () => {
  const screen = await open()
  const filter = screen.filter!
  const line = filter.conditions.find(one => one.key === 'lineId')!
  filter.form.inputSearch = '泉东'
  await settled(fill(line, filter.form))
  await tapChoice('220kV')
  await tapChoice('220kV泉东线')
  expect(asked('GET /bas/getAllLine')).toEqual({ status: '1', voltageGrade: '220', lineName: encodeURI('泉东') })
  await filter.search()
  expect(asked(list)).toMatchObject({ inputSearch: '泉东', lineId: 'l-qd', warnClflag: '0', warnTimeStrs: '' })

  const before = askedAll(list).length
  await settled(filter.reset())
  expect(askedAll(list)).toHaveLength(before)
  await filter.search()
  const cleared = { inputSearch: '', lineId: '', warnQrzt: '', warnFkzt: '' }
  expect(asked(list)).toMatchObject({ ...cleared, warnClflag: '0', warnTimeStrs: getNowDate() })
})

test('a day that was chosen can be lifted again', async () => {
  const { filter } = await open()
  const day = filter!.conditions.find(one => one.key === 'warnTimeStrs')!
  await settled(fill(day, filter!.form))
  await settled(feedback.popups[0].done('2026-03-04'))
  await filter!.search()
  expect(asked(list)).toMatchObject({ warnTimeStrs: '2026-03-04' })
  await settled(fill(day, filter!.form))
  await tapChoice('全部日期')
  await filter!.search()
  expect(asked(list)).toMatchObject({ warnTimeStrs: '' })
})

test('a tapped picture opens among those of the list, and not its warning', async () => {
  const page = document.createElement('div')
  let opened = false
  const picture = () => h(WidePicture, { path: '/b.jpg', among: ['/a.jpg', undefined, '/b.jpg'], opens: true })
  createApp(() => h('div', { onClick: () => (opened = true) }, [picture()])).mount(page)
  page.querySelector('img')!.dispatchEvent(new Event('click', { bubbles: true }))
  expect(opened).toBe(false)
  expect(feedback.popups[0].props).toMatchObject({
    start: 1,
    pictures: [expect.stringMatching(/a.jpg$/), expect.stringMatching(/b.jpg$/)],
  })
})

test('all warnings can be reached, also where the server has a page size of its own', async () => {
  const rows = Array.from({ length: 9 }, (_, at) => ({ id: `w-${at}` }))
  answer(list, ({ pageNo }) => ({
    status: '0',
    t: { list: rows.slice(Number(pageNo) * 4 - 4, Number(pageNo) * 4), count: 9 },
  }))
  const screen = await open()
  while (screen.list.more) await screen.list.loadMore()
  expect(screen.rows).toHaveLength(9)
  expect(askedAll(list)).toHaveLength(3)
})

test('without the voltage levels no sheet opens', async () => {
  const { filter } = await open()
  answer('GET /bas/getAllLine', () => ({}))
  await settled(
    fill(
      filter!.conditions.find(one => one.key === 'lineId')!,
      filter!.form,
    ),
  )
  await expect(closeChoices()).rejects.toThrow()
})

test.each([
  ['确认', { clFlag: '1', scgd: '1' }],
  ['误报', { clFlag: '-1' }],
  ['忽略', { clFlag: '2' }],
])('%s handles the ticked warnings in the order of the taps, and opens the list anew', async (label, decision) => {
  const screen = await open()
  const [first, second, third] = screen.rows
  for (const row of [third, first, second, second]) screen.ticks!.tap(row)
  answer(batch, () => ({ status: '9' }))
  await tapButton(screen.tickActions(), label, '取消')
  expect(askedAll(batch)).toEqual([])
  await tapButton(screen.tickActions(), label, '确定')
  expect(toasts()).toEqual(['保存失败，请重试！'])
  expect(screen.ticks!.chosen).toHaveLength(2)
  answer(batch, () => ({ status: '0' }))
  await tapButton(screen.tickActions(), label, '确定')
  expect(asked(batch)).toEqual({ ids: `${third.id},${first.id}`, ...decision })
  expect(toasts().at(-1)).toBe('处理成功！')
  expect(shownScreen()?.name).toBe('sfPictureInfo')
})

test('a ticked warning that newer ones have pushed off its page is handled all the same', async () => {
  const warnings = Array.from({ length: 12 }, (_, at) => ({ id: `w${at}`, warnClflagName: '未处理' }))
  let newest = 2
  answer(list, ({ pageNo }) => {
    const begin = newest + (Number(pageNo) - 1) * 10
    return { status: '0', t: { list: warnings.slice(begin, begin + 10), count: warnings.length - newest } }
  })
  const screen = await open()
  screen.ticks!.tap(screen.rows.at(-1)!)
  newest = 0
  await tapButton(screen.tickActions(), '确认', '确定')
  expect(asked(batch)).toMatchObject({ ids: 'w11' })
})

test('a warning that a colleague has confirmed since the list was loaded is not dismissed', async () => {
  const screen = await open()
  const [theirs, mine] = screen.rows
  for (const row of [theirs, mine]) screen.ticks!.tap(row)
  await http({ method: 'post', url: '/trans/plcl', params: { ids: theirs.id, clFlag: 1, scgd: 1 } })
  await tapButton(screen.tickActions(), '误报', '确定')
  expect(await tapQuestion('确定')).toBe('所选2条中有1条刚有变化，已取消勾选，请核对后再操作。')
  await tapButton(screen.tickActions(), '误报', '确定')
  expect(asked(batch)).toEqual({ ids: mine.id, clFlag: '-1' })
})

test('a confirmation that got no answer does not replace what a colleague has decided since', async () => {
  const screen = await open()
  const [row] = screen.rows
  screen.ticks!.tap(row)
  answer(batch, silence)
  await tapButton(screen.tickActions(), '确认', '确定')
  answer(batch)
  await http({ method: 'post', url: '/trans/plcl', params: { ids: row.id, clFlag: -1 } })
  await tapButton(screen.tickActions(), '确认', '确定')
  expect(question()?.text).toBe('该记录刚有变化，请核对后再操作。')
  expect(asked(batch)).toMatchObject({ clFlag: '-1' })
})

test('warnings whose handling got no answer stand as the server has them', async () => {
  const screen = await open()
  const [row, other] = screen.rows
  for (const one of [row, other]) screen.ticks!.tap(one)
  loseAnswers(batch)
  await tapButton(screen.tickActions(), '忽略', '确定')
  expect(screen.rows.map(({ id }) => id)).not.toContain(row.id)
  expect(screen.ticks!.chosen).toEqual([])
})

test('an answer that comes late leaves the screen alone that the user has gone on to', async () => {
  const screen = await open()
  screen.ticks!.tap(screen.rows[0])
  let opened: unknown
  answer(batch, () => {
    goto('weipaiDeviceCount')
    opened = stack.at(-1)
    return { status: '0' }
  })
  await tapButton(screen.tickActions(), '确认', '确定')
  expect(toasts()).toEqual(['处理成功！'])
  expect(stack.at(-1)).toBe(opened)
})

test('a ticked warning that a search has taken away is not handled', async () => {
  const screen = await open()
  const gone = screen.rows.find(row => row.lineName !== '220kV泉东线')!
  screen.ticks!.tap(gone)
  screen.filter!.form.inputSearch = '泉东'
  await screen.filter!.search()
  await tapButton(screen.tickActions(), '确认')
  await tapButton(screen.tickActions(), '分享')
  expect(toasts()).toEqual(['请选择告警！'])
  expect(question()).toBeUndefined()
})

test('the pictures of the ticked warnings are shared in the order of the list', async () => {
  const screen = await open()
  const [first, second] = screen.rows
  for (const row of [second, first]) screen.ticks!.tap(row)
  await tapButton(screen.tickActions(), '分享', '确定')
  await vi.waitFor(() => expect(client.native).toHaveLength(1))
  const [, , [command, kind, paths]] = client.native[0]
  expect(command).toBe('170')
  expect(kind).toBe(2)
  expect(String(paths).split(',')).toEqual([expect.stringContaining('crane.svg'), expect.stringContaining('fire.svg')])
  expect(screen.ticks!.chosen).toEqual([])
})

async function detail(kind: WarningDetailParams['kind'], item = 'warn-1', messageFlag?: string) {
  goto('sfPictureInfo')
  goto('warnPictureDetail', { item })
  return opened(() => warningDetailCtrl({ kind, item, messageFlag }))
}

test.each([
  ['warning', 'GET /trans/updateWarnRecordsRt'],
  ['hazard', 'GET /trans/updateWarnCenterDealFkRemark'],
] as const)('the %s takes a feedback with words only, and stays when it is refused', async (kind, save) => {
  const ctrl = await detail(kind)
  await ctrl.sendFeedback()
  expect(toasts()).toEqual(['请填写反馈描述！'])
  expect(askedAll(save)).toEqual([])
  ctrl.fkRemark.value = '吊车已撤离'
  answer(save, () => ({ flag: '保存失败' }))
  await settled(ctrl.sendFeedback())
  expect(question()?.text).toBe('保存失败')
  expect(shownScreen()?.name).toBe('warnPictureDetail')
  await tapQuestion('确定')
  answer(save, () => ({ status: '1' }))
  await ctrl.sendFeedback()
  expect(asked(save)).toEqual({ id: 'warn-1', userId: 'u-wangfang', type: '2', fkRemark: '吊车已撤离' })
  expect(shownScreen()?.name).toBe('sfPictureInfo')
})

test('a feedback that a colleague has given meanwhile stands', async () => {
  const mine = await detail('hazard')
  const theirs = await detail('hazard')
  theirs.fkRemark.value = '吊车已撤离'
  await theirs.sendFeedback()
  mine.fkRemark.value = '已处理'
  await settled(mine.sendFeedback())
  expect(question()?.text).toBe('该告警已提交反馈，请查看。')
  expect(mine.fkRemark.value).toBe('吊车已撤离')
  expect(askedAll('GET /trans/updateWarnCenterDealFkRemark')).toHaveLength(1)
})

test('who answers a pushed picture first reads what a colleague has answered meanwhile', async () => {
  const [mine, theirs] = [await detail('warning'), await detail('warning')]
  theirs.fkRemark.value = '吊车已撤离'
  await theirs.sendFeedback()
  mine.fkRemark.value = '已告知司机'
  await settled(mine.sendFeedback())
  expect(question()?.text).toBe('该记录刚被修改，请核对后重新提交')
  expect(mine.warning.value.fkRemark).toBe('吊车已撤离')
  await tapQuestion('确定')
  await mine.sendFeedback()
  expect(askedAll('GET /trans/updateWarnRecordsRt')).toHaveLength(2)
})

test('a pushed picture is answered all the same where it cannot be read again', async () => {
  const ctrl = await detail('warning')
  answer('GET /trans/getWarnRecordsRtDetail', failure)
  ctrl.fkRemark.value = '已告知司机'
  await ctrl.sendFeedback()
  expect(asked('GET /trans/updateWarnRecordsRt')).toMatchObject({ fkRemark: '已告知司机' })
})

test('one that can only be read says so', async () => {
  const notes = []
  for (const kind of ['warning', 'centre', 'hazard'] as const) notes.push((await detail(kind)).note)
  expect(notes).toEqual(['', '此告警仅供查看', ''])
})

test('a hazard is answered once; a pushed message says that it was one', async () => {
  await (await detail('hazard')).confirmWarning()
  const open = await detail('hazard', 'warn-1', '1')
  expect(open.open()).toBe(true)
  expect(asked('GET /trans/getWarnCenterDeal')).toEqual({ id: 'warn-1', messageFlag: '1' })
  open.fkRemark.value = '已处理'
  await open.sendFeedback()
  const again = await detail('hazard')
  expect(again.open()).toBe(false)
  expect(again.answered.value).toBe(true)
  expect(again.fkRemark.value).toBe('已处理')
  expect(asked('GET /trans/getWarnCenterDeal')).toEqual({ id: 'warn-1' })
})

import { beforeEach, expect, test, vi } from 'vitest'
import { tapChoice } from '../../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  holdAnswers,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  toasts,
} from '../../../../../test/client'
import { feedback } from '@/core/feedback'
import { labels, tapButton } from '../../../../../test/lists'
import { messagePushCtrl } from './messagePush'
import { pictureListCtrl, type PictureListParams } from './pictureList'

beforeEach(() => {
  vi.setSystemTime('2026-03-12T10:00:00')
  signIn('wangfang')
})

async function open(edition: PictureListParams['edition']) {
  const ctrl = await opened(() => pictureListCtrl({ edition }))
  async function choose(menu: number, ...texts: string[]) {
    await settled(ctrl.menus()[menu].open())
    for (const text of texts) await tapChoice(text)
  }
  return { ...ctrl, choose }
}
const latest = 'GET /trans/transPictureInfo'

test('a device narrows the list to its own pictures, page by page; chosen again it asks nothing', async () => {
  const { screen, choose } = await open('latest')
  expect(asked(latest)).toEqual({ nowUserId: 'u-wangfang', currentPage: '1' })
  await screen.list.loadMore()
  expect(asked(latest)!.currentPage).toBe('2')
  expect(screen.rows).toHaveLength(20)

  const device = ['220kV泉东线', '通道相机021'] as const
  await choose(0, ...device)
  expect(asked(latest)).toMatchObject({ currentPage: '1', equipid: 'cam-l-qd-021' })
  expect(new Set(screen.rows.map(row => row.equipid))).toEqual(new Set(['cam-l-qd-021']))
  const before = askedAll(latest).length
  await choose(0, ...device)
  expect(askedAll(latest)).toHaveLength(before)
  await choose(0, '全部线路', '全部装置')
  expect(asked(latest)).toEqual({ nowUserId: 'u-wangfang', currentPage: '1' })
})

test('a tapped picture opens, also where the rows have one id', async () => {
  answer(latest, () => ({ status: '1', t: { list: ['/a.jpg', '/b.jpg'].map(filepath => ({ id: 'l-qd', filepath })) } }))
  const { screen } = await open('latest')
  await settled(screen.open(screen.rows[1]))
  expect(feedback.popups[0].props).toMatchObject({
    start: 1,
    pictures: [/a.jpg$/, /b.jpg$/].map(path => expect.stringMatching(path)),
  })
})

test('another week asks for its day as the server writes it, and for all devices again', async () => {
  const { screen, choose } = await open('history')
  await choose(0, '220kV泉东线', '通道相机021')
  const { period } = screen
  if (period?.kind !== 'week') throw new Error('no week')
  period.TurnRight()
  await settled()
  expect(asked('GET /trans/transPictureHis')).toEqual({
    nowUserId: 'u-wangfang',
    currentPage: '1',
    rtime: '2026-3-5',
  })
})

test('a device is marked as patrolled by one picture, and only when the server agrees', async () => {
  const { screen } = await open('patrol')
  const of = (equipid: string) => screen.rows.filter(row => row.equipid === equipid)
  await screen.list.loadMore()
  await screen.list.loadMore()
  await screen.list.loadMore()
  const [first, other] = of('cam-l-tq-001')
  await tapButton(screen.actions(first), '标记已巡视')
  expect(asked('GET /trans/xunshi')).toEqual({
    towerId: 'l-tq-001',
    recordId: first.dataid,
    weipaiFilePath: first.filepath,
  })
  const shown = [first, other].map(row => ({ right: screen.look(row).right, buttons: labels(screen.actions(row)) }))
  expect(shown).toEqual([{ right: '已巡视', buttons: [] }, { buttons: [] }])
  // somebody else was faster
  const [late] = of('cam-l-tq-021')
  await tapButton(screen.actions(late), '标记已巡视')
  expect(labels(screen.actions(late))).toEqual(['标记已巡视'])
})

test('what comes late about a device is not said of the next', async () => {
  const { choose } = await open('patrol')
  const waiting: (() => void)[] = []
  answer('GET /trans/xunShiNoPict', async ({ towerId }) => {
    await new Promise<void>(resolve => waiting.push(resolve))
    return { status: '1', flag: towerId }
  })
  for (const device of ['通道相机021', '通道相机041']) await choose(0, '220kV泉东线', device)
  for (const tell of waiting) tell()
  await settled()
  expect(feedback.overlays.map(overlay => overlay.text)).toEqual(['l-qd-041'])
})
test('what comes late about a device is not said over the next screen', async () => {
  const tell = holdAnswers('GET /trans/xunShiNoPict', () => ({ status: '1', flag: '本周期无图片' }))
  const item = { equipId: 'cam-l-qd-021', towerId: 'l-qd-021' }
  const { leave } = openScreen(() => pictureListCtrl({ edition: 'patrol', item }))
  await settled()
  leave()
  await settled(tell())
  expect(feedback.overlays).toEqual([])
})

test('a picture goes to those who are ticked, and to nobody in silence', async () => {
  const push = 'GET /trans/weiPaiTuiSong'
  const ctrl = await opened(() => messagePushCtrl({ equipid: 'cam-l-qd-001', filepath: '/a.jpg' }))
  const tap = (id: string) => ctrl.people.tap({ value: id, label: '' })
  for (const id of ['u-liwei', 'u-liwei']) tap(id)
  await settled(ctrl.submit())
  expect(question()?.text).toBe('请选择人员！')
  expect(askedAll(push)).toEqual([])
  await settled(question()!.answer(true))

  for (const id of ['u-sunhao', 'u-liwei']) tap(id)
  answer(push, () => ({ status: '0', flag: '推送服务未启动' }))
  await settled(ctrl.submit())
  expect(question()?.text).toBe('推送服务未启动')
  expect(shownScreen()).toBeUndefined()
  await settled(question()!.answer(true))
  answer(push, () => ({ status: 1, flag: '已推送' }))
  await ctrl.submit()
  expect(asked(push)).toEqual({
    equipid: 'cam-l-qd-001',
    filepath: '/a.jpg',
    userIds: 'u-liwei,u-sunhao,',
    empId: 'u-wangfang',
  })
  expect(toasts()).toEqual(['已推送'])
  expect(shownScreen()?.name).toBe('transPictureInfo')
})

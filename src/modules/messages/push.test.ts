import { context, forgetUser } from '@/core/context'
import { busy, confirm, feedback } from '@/core/feedback'
import { ask, back, goto, stack } from '@/core/screens'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  client,
  question,
  settled,
  shownScreen,
  signIn,
  tapQuestion,
  toasts,
} from '../../../test/client'
import { marked, openNotification, receiveNotification, type SysPushSendRef } from './push'
import { startVideoIM } from './videoCall'

beforeEach(() => void signIn())

const push = (more: Partial<SysPushSendRef> = {}): SysPushSendRef => ({
  id: 'p1',
  contentId: 'c1',
  pushId: 'u1',
  objectId: 'risk7',
  objectStatus: '3',
  receive: 'u-liwei',
  receiveType: '1',
  receiveStatus: '0',
  sendType: '02',
  urlApp: 'defectsDetail',
  ...more,
})
const opened = { name: 'defectsDetail', params: { item: 'risk7', messageFlag: '1', messageId: 'p1' } }

test.each([
  { status: 1, flag: '', screen: opened, mark: '1', says: [] },
  { status: '0', flag: '已由他人处理', screen: undefined, mark: '2', says: ['已由他人处理'] },
  { status: '0', flag: '', screen: undefined, mark: '2', says: ['该业务已处理'] },
  { status: '5', flag: '已由他人处理', screen: undefined, mark: undefined, says: ['已由他人处理'] },
])('a message whose check answers $status "$flag"', async ({ status, flag, screen, mark, says }) => {
  answer('POST /fenraDundian/statusContrast', () => ({ status, flag }))
  answer('POST /updateSysPushSendRefStatus', () => ({ status: '1' }))
  await openNotification(JSON.stringify(push()))
  expect(asked('POST /fenraDundian/statusContrast')).toEqual({ objectId: 'risk7', objectStatus: '3', messageId: 'p1' })
  expect(shownScreen() ?? {}).toMatchObject(screen ?? {})
  expect(shownScreen()?.name).toBe(screen?.name)
  expect(asked('POST /updateSysPushSendRefStatus')?.receiveStatus).toBe(mark)
  expect(toasts()).toEqual(says)
  if (screen)
    expect(shownScreen()?.params.item_yjDsTaskDetail).toEqual({ id: 'risk7', messageId: 'p1', sendType: '02' })
})

test('a message cannot say itself what is signed', async () => {
  const objectId = { title: '安全学习签到', objId: 'leave-1', taskId: 't-1' }
  await openNotification(JSON.stringify({ ...push({ urlApp: 'sign' }), objectId }))
  expect(shownScreen()?.name).toBe('messageInform')
})

test('a message is marked once, and stays unread when the server does not take it', async () => {
  let status = '0'
  answer('POST /updateSysPushSendRefStatus', () => ({ status }))
  const message = push()
  await marked(message, '1')
  expect(message.receiveStatus).toBe('0')
  status = '1'
  await marked(message, '1')
  await marked(message, '2')
  await marked(push({ receiveStatus: 2 }), '1')
  expect(message.receiveStatus).toBe('1')
  expect(askedAll('POST /updateSysPushSendRefStatus')).toHaveLength(2)
})

test('a message that arrives asks before it leads away', async () => {
  answer('POST /fenraDundian/statusContrast', () => ({ status: '1' }))
  void receiveNotification(push({ title: '隐患审核' }))
  await settled()
  expect(question()).toMatchObject({ title: '新消息', text: '隐患审核' })
  await tapQuestion('稍后')
  expect(client.requests).toEqual([])
  void receiveNotification(push())
  await settled()
  void receiveNotification(push({ id: 'p2' }))
  await settled()
  expect(feedback.questions, 'the later one covers nothing').toHaveLength(1)
  await tapQuestion('查看')
  expect(question(), 'nothing opens under the other one, which stays unread').toBeUndefined()
  expect(shownScreen()).toMatchObject(opened)
})

test('messages that arrive together are asked about one after the other', async () => {
  for (const title of ['一', '二', '三']) void receiveNotification(push({ title }))
  for (const text of ['一', '二', '三']) {
    await vi.waitFor(() => expect(feedback.questions).toMatchObject([{ text }]))
    await tapQuestion('稍后')
    expect(question(), 'a second tap answers none').toBeUndefined()
  }
})

test('a notification opens its message once, though the client has asked about it too', async () => {
  answer('POST /fenraDundian/statusContrast', () => ({ status: '1' }))
  goto('index')
  void receiveNotification(push())
  void receiveNotification(push({ id: 'p2' }))
  await openNotification(push())
  expect(question()).toBeUndefined()
  expect(stack.map(({ name }) => name)).toEqual(['index', 'defectsDetail'])
})

test.each([
  ['leaves it', '离开', 'p1', false],
  ['stays in it', '继续填写', undefined, false],
  ['leaves it with its signature pad', '离开', 'p1', true],
])('a message opens no second form of its record: the user %s', async (_case, choice, messageId, signs) => {
  answer('POST /fenraDundian/statusContrast', () => ({ status: '1' }))
  answer('POST /updateSysPushSendRefStatus', () => ({ status: '1' }))
  goto('index')
  goto('defectsDetail', { item: 'risk7' })
  stack.at(-1)!.life.holds.add(() => confirm('提示', '填写的内容还没有保存', { ok: '离开', cancel: '继续填写' }))
  if (signs) void ask('signa', { item: { titleName: '' }, whose: 'user' })
  await settled(openNotification(push()))
  await tapQuestion(choice)
  expect(stack.map(({ name }) => name)).toEqual(['index', 'defectsDetail'])
  expect(shownScreen()?.params.messageId).toBe(messageId)
  expect(askedAll('POST /updateSysPushSendRefStatus')).toHaveLength(messageId ? 1 : 0)
})

test('a call is asked about once, though its notification is tapped too', async () => {
  const call = push({ urlApp: 'videoChat', objectId: 'call1' })
  void receiveNotification(call)
  void openNotification(call)
  await tapQuestion('拒绝')
  expect(question()).toBeUndefined()
  // who has refused it may think better of it
  void openNotification(call)
  expect(question()?.title).toBe('视频通话')
})

test.each([
  ['a message', push(), 'defectsDetail'],
  ['a notification without one', undefined, 'messageInform'],
])('%s that is opened during a save waits until the form has closed', async (_case, data, screen) => {
  answer('POST /fenraDundian/statusContrast', () => ({ status: '1' }))
  answer('POST /updateSysPushSendRefStatus', () => ({ status: '1' }))
  goto('index')
  goto('modify')
  let arrived = () => {}
  const saved = busy('保存中...', () => new Promise<void>(resolve => (arrived = resolve))).then(back)
  const opened = openNotification(data)
  await settled()
  arrived()
  await Promise.all([saved, opened])
  expect(stack.map(({ name }) => name)).toEqual(['index', screen])
})

test.each([
  { status: 1, calls: [[13, 'rtmp://s/u-wangfang', 'rtmp://s/u-liwei', '1', '3']], says: [] },
  { status: '2', calls: [], says: ['聊天进行中'] },
  { status: '3', calls: [], says: ['对方已关闭'] },
])('an invitation to a call in state $status', async ({ status, calls, says }) => {
  Object.assign(context, { sys_rtmp_server: 'rtmp://s/', sys_rtmp_bufferTime: '1', sys_rtmp_maxBufferTime: '3' })
  answer('POST /im/getSysImRecord', () => ({ t: { id: 'call1', formUser: 'u-wangfang', status } }))
  answer('POST /im/updateIMRecord', () => ({ status: '1' }))
  let hangUp = (_: string) => {}
  client.script['13'] = () => new Promise(resolve => (hangUp = resolve))
  void receiveNotification(push({ urlApp: 'videoChat', objectId: 'call1' }))
  await tapQuestion('接听')
  await settled()
  expect(client.native.map(([, , args]) => args.slice(0, 5))).toEqual(calls)
  expect(toasts()).toEqual(says)
  expect(asked('POST /updateSysPushSendRefStatus')).toMatchObject({ receiveStatus: '1' })
  hangUp('ok')
  await settled()
  const states = askedAll('POST /im/updateIMRecord').map(({ params }) => params)
  expect(states).toEqual(calls.length ? ['2', '3'].map(state => ({ id: 'call1', status: state })) : [])
})

test('a call that the server refuses says why, and opens nothing', async () => {
  answer('GET /im/saveIMRecord', () => ({ status: '0', flag: '对方不在线' }))
  await startVideoIM('u-liwei', 'u-wangfang')
  expect(toasts()).toEqual(['对方不在线'])
  expect(client.native).toEqual([])
})

test("the last user's messages are not the next one's", async () => {
  signIn('liwei')
  void receiveNotification(push())
  forgetUser()
  signIn('wangfang')
  await receiveNotification(push())
  await openNotification(push())
  expect(question()).toBeUndefined()
  expect(shownScreen()).toBeUndefined()
  expect(client.requests).toEqual([])
})

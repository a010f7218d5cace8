import { context } from '@/core/context'
import { resumes } from '@/core/screens'
import { expect, test } from 'vitest'
import { askedAll, client, opened, openScreen, settled, signIn, tapQuestion, toasts } from '../../../test/client'
import { sendPush } from '../../../demo/messages/messages'
import { messageInformCtrl } from './messageInform'
import { repeatedTitles } from './messageList'
import { myNewsCtrl } from './myNews'
import { marked } from './push'

test('messages read on the way do not make the next page skip others', async () => {
  const me = signIn()
  for (let at = 0; at < 5; at++) sendPush(client.world, me, { title: `新消息${at}` })
  const { unread } = await opened(messageInformCtrl)
  expect(unread.rows).toHaveLength(15)
  expect(unread.more).toBe(true)
  for (const row of unread.rows.slice(0, 4)) await marked(row, '1')
  await unread.loadMore()
  await unread.loadMore()
  expect(new Set(unread.rows.map(row => row.id)).size).toBe(20)
  expect(unread.more).toBe(false)
})

test('a title that several messages have tells none of them apart', async () => {
  sendPush(client.world, signIn(), { title: '停电通知' })
  const { unread } = await opened(messageInformCtrl)
  const repeats = repeatedTitles(unread)
  expect(unread.rows.slice(0, 2).map(row => [row.title, repeats(row)])).toEqual([
    ['停电通知', false],
    ['待签名提醒', true],
  ])
})

test('all are marked as read at once, only when there are unread ones on the screen', async () => {
  signIn()
  context.type = 2
  const first = openScreen(messageInformCtrl)
  await settled()
  await first.ctrl.readAll()
  expect(toasts()).toEqual(['没有可操作的消息'])
  expect(first.ctrl.modules.rows[0]).toMatchObject({ name: '签名与审批', count: 15 })

  await first.ctrl.show(1)
  void first.ctrl.readAll()
  await tapQuestion('确定')
  await settled()
  expect(askedAll('POST /bas/readAllAction').length).toBe(1)
  expect(first.ctrl.unread).toMatchObject({ rows: [], loaded: true })
  // the screen opens again on the tab that was shown last
  expect(openScreen(messageInformCtrl).ctrl.tab.value).toBe(1)
})

test.each([
  ['the unread messages', () => messageInformCtrl().unread],
  ['those of a module', () => myNewsCtrl({ item: { id: 'sign', name: '签名与审批' } }).list],
])('%s are renewed after hours in the pocket', async (_case, list) => {
  signIn()
  await opened(list)
  const before = askedAll('POST /findSysPushSendRefList').length
  await settled(resumes.tell(3 * 3_600_000))
  expect(askedAll('POST /findSysPushSendRefList').length).toBe(before + 1)
})

test('who comes back from the task of a new message finds that message on the list', async () => {
  const me = signIn()
  const { ctrl, cover, show } = openScreen(() => myNewsCtrl({ item: { id: 'm-sign', name: '签名与审批' } }))
  await settled()
  cover()
  const title = '220kV泉东线003终结审核'
  sendPush(client.world, me, { title, modulesId: 'm-sign' })
  await settled(show())
  expect(ctrl.list.rows.map(message => message.title)).toContain(title)
})

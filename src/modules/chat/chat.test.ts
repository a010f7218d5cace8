/*
 * Runs the chat against a fake socket and a fake clock, so that lost signals, long silences and
 * slow uploads can be played step by step. Many tests begin with `connected` or `talking`, then
 * act as the server through `say`, `drop` and `answer`, and look at the conversations and at the
 * frames sent. Sockets gather in `Socket.all`, newest last, which shows on which connection a
 * message went out. Steps that start timers or requests need the clock advanced or `settled`
 * awaited before their results can be checked.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  answer,
  askedAll,
  client,
  localFile,
  openScreen,
  settled,
  shownScreen,
  signIn,
  silence,
  tapSheet,
  toasts,
} from '../../../test/client'
import { context, forgetUser } from '@/core/context'
import { feedback } from '@/core/feedback'
import { locals, storedList } from '@/core/locals'
import { back, goto } from '@/core/screens'
import { start } from '@/core/start'
import { phone } from '@/plugins/phone'
import { Reply } from '../../../demo/answers'
import { comeBack, showMissed, startChat } from './chat'
import { chatWindowCtrl } from './chatWindow'
import { chatAccount } from './contacts'
import { chat, conversationWith } from './conversations'
import { decodeBody, decodeModel, encodeBody, encodeModel, type Model } from './frames'

/** The chat server's end of the connection. */
class Socket {
  static all: Socket[] = []
  static refuse = false
  /**
   * The numbers are those of a browser's WebSocket: 0 connecting, 1 open, 3 closed.
   */
  readyState = 0
  sent: Uint8Array[] = []
  onopen = () => {}
  onmessage = (_event: { data: unknown }) => {}
  onclose = () => {}
  onerror = () => {}
  constructor(readonly url: string) {
    Socket.all.push(this)
    // Comes after the push, so that refused attempts are counted in `all` too.
    if (Socket.refuse) throw new SyntaxError('not an address')
  }
  send = (frame: Uint8Array) => void this.sent.push(frame)
  /**
   * Closing from the client's side fires no `onclose` here; only `drop` tells the client of an
   * end.
   */
  close = () => void (this.readyState = 3)

  accept() {
    this.readyState = 1
    this.onopen()
  }
  drop() {
    this.readyState = 3
    this.onerror()
    this.onclose()
  }
  say(frame: Partial<Model>, content = '') {
    // The text is wrapped twice, as a body and then as a frame, and handed over as an ArrayBuffer,
    // the way a binary message reaches a browser.
    this.onmessage({ data: encodeModel({ ...frame, content: encodeBody({ content }) }).buffer })
  }
  /** What has come up since the login frame. */
  messages = () =>
    this.sent
      .slice(1)
      .map(decodeModel)
      .map(frame => ({ to: frame.receiver || frame.groupid, ...decodeBody(frame.content) }))
}
const last = () => Socket.all.at(-1)!

beforeEach(() => {
  // The statics are shared by all tests of the file, so sockets of an earlier test would spoil the
  // counts.
  Object.assign(Socket, { all: [], refuse: false })
  vi.stubGlobal('WebSocket', Socket)
  vi.useFakeTimers()
})
/** Logged in as 李伟, whose friend is 王芳, and connected. */
async function connected() {
  signIn('liwei')
  // With the address in the context, `connect` need not ask for the setting. Host and port are
  // those that `uploadPicture` builds its address from.
  Object.assign(context, { websocketurl: 'ws://chat.test/im', serveIP: 'demo.test', servePort: '80' })
  answer('POST /user/getOffLineMsg', () => [])
  startChat()
  // `startChat` waits 800 ms before it connects; until then there is no socket to accept.
  await vi.advanceTimersByTimeAsync(800)
  last().accept()
  await settled()
}
/** The signal goes, and comes back. */
async function reconnect() {
  last().drop()
  await vi.advanceTimersByTimeAsync(2000)
  last().accept()
  await settled()
}
/** Connected, and in a conversation. */
async function talking(type: 'friend' | 'group' = 'friend') {
  await connected()
  const { ctrl } = openScreen(() => chatWindowCtrl({ type, id: type === 'friend' ? 'u-wangfang' : 'g-tq' }))
  function say(text: string) {
    ctrl.text.value = text
    ctrl.sendText()
  }
  return { ctrl, say }
}
const upload = 'POST /QAV/upload/uploadFile'
/**
 * The backslash is the stray one that `uploadPicture` removes. Left in, `\h` is no valid escape
 * and the answer could not be parsed as JSON.
 */
const uploaded = (name: string) => `{"code":0,"data":{"src":"\\http://chat.test/${name}.jpg"}}`
const heard = () =>
  chat.conversations.map(({ id, unread, messages }) => ({ id, unread, said: messages.map(one => one.content) }))

test('connects after a login and tells who is there, who speaks and what', async () => {
  await connected()
  expect(Socket.all.map(socket => socket.url)).toEqual(['ws://chat.test/im'])
  expect(decodeModel(last().sent[0])).toMatchObject({ cmd: 1, sender: 'u-liwei', token: 'u-liwei' })
  last().say({ cmd: 3, sender: 'u-wangfang' })
  // A frame from the user himself is skipped before the online list is touched, so his id does not
  // appear there.
  last().say({ cmd: 4, sender: 'u-liwei' })
  expect(chat.online).toEqual({ 'u-wangfang': true })

  last().say({ cmd: 5, sender: 'u-wangfang', timestamp: '2026-12-26 08:00:00' }, '到012号塔了')
  last().say({ cmd: 7, sender: 'u-nobody', timestamp: 'soon' }, 'x')
  // A group takes precedence over the sender: this goes into `g-tq`, not into the conversation
  // with 王芳.
  last().say({ cmd: 5, sender: 'u-wangfang', groupid: 'g-tq' }, '收工')
  last().say({ cmd: 5, sender: 'u-liwei' }, 'my own')
  // Neither a string nor bytes that form no frame may add a message or stop the ones that follow.
  last().onmessage({ data: '{"cmd":5}' })
  last().onmessage({ data: Uint8Array.of(0x22, 9, 1).buffer })
  // The conversation that was spoken in last comes first.
  expect(heard()).toEqual([
    { id: 'g-tq', unread: 1, said: ['收工'] },
    { id: 'u-nobody', unread: 1, said: ['x'] },
    { id: 'u-wangfang', unread: 1, said: ['到012号塔了'] },
  ])
  const [, stranger, friend] = chat.conversations.map(one => one.messages[0])
  expect(friend.username).toBe('王芳')
  expect(stranger.username).toBe('')
  // "soon" cannot be read as a time, so the message is kept without one.
  expect(stranger.timestamp).toBeUndefined()
  // Months count from 0, so 11 is December; the server's text is read as local time.
  expect(friend.timestamp).toBe(new Date(2026, 11, 26, 8).getTime())

  // A heartbeat has to be answered on the same connection.
  last().say({ cmd: 2 })
  expect([...last().sent.at(-1)!]).toEqual([0x18, 2, 0x38, 4])
})

test('a dropped connection comes back after two seconds, and nothing said meanwhile is lost', async () => {
  const { ctrl, say } = await talking('group')
  say('  ')
  expect(toasts()).toEqual(['请输入要发送的消息!'])
  last().drop()
  say('<b>1</b>')
  say('2')
  expect(ctrl.conversation.messages.map(message => message.state)).toEqual(['waiting', 'waiting'])

  // 1999 ms and then 1 ms more pin the retry to exactly two seconds.
  await vi.advanceTimersByTimeAsync(1999)
  expect(Socket.all).toHaveLength(1)
  const waiting = [{ username: '王芳', fromUserId: 'u-wangfang', content: '在吗', sendTime: '2026-12-26 08:00:00' }]
  // Set before the new socket is accepted, as `opened` asks for missed messages at once.
  answer('POST /user/getOffLineMsg', () => waiting)
  await vi.advanceTimersByTimeAsync(1)
  expect(Socket.all).toHaveLength(2)
  last().accept()
  await settled()
  // What waited goes out in the order it was typed, with its tags untouched.
  expect(last().messages()).toEqual([
    { to: 'g-tq', content: '<b>1</b>', type: 0, pcContent: '' },
    { to: 'g-tq', content: '2', type: 0, pcContent: '' },
  ])
  expect(ctrl.conversation.messages.some(message => message.state)).toBe(false)
  expect(heard()[0]).toEqual({ id: 'u-wangfang', unread: 1, said: ['在吗'] })

  // the server has not heard that the message was read, and gives it once more
  await reconnect()
  // The repeated message has the same conversation, time and text, hence the same key, and
  // `showMissedOf` skips it: unread stays at 1.
  expect(heard()[0]).toEqual({ id: 'u-wangfang', unread: 1, said: ['在吗'] })
  expect(last().messages()).toEqual([])
  expect(askedAll('POST /user/readOffLineMsg')[0].params).toEqual({ userId: 'u-liwei', count: '1' })
})

test('what was typed in a conversation is there after a look at another screen, until it is sent', async () => {
  await connected()
  const open = () => openScreen(() => chatWindowCtrl({ type: 'friend', id: 'u-wangfang' }))
  const first = open()
  first.ctrl.text.value = '下午开会'
  first.leave()
  const { ctrl } = open()
  expect(ctrl.text.value).toBe('下午开会')
  ctrl.sendText()
  // Sending empties the draft as well, or the sent text would be back in the field.
  expect(open().ctrl.text.value).toBe('')
})

test('what was typed in a conversation outlasts the session, also where no message comes or goes', async () => {
  await connected()
  const open = () => openScreen(() => chatWindowCtrl({ type: 'friend', id: 'u-wangfang' })).ctrl
  open().text.value = '我在001，塔基有积水'
  await vi.advanceTimersByTimeAsync(1000)
  forgetUser()
  await connected()
  expect(open().text.value).toBe('我在001，塔基有积水')
})

test('what is said after hours in the pocket does not go into a connection that has died there', async () => {
  const { say } = await talking()
  // One minute of silence is within the five that `comeBack` tolerates, so the connection is kept
  // and 出发 goes out on it.
  await vi.advanceTimersByTimeAsync(60_000)
  await comeBack()
  say('出发')
  // An hour is beyond the limit: `comeBack` drops the connection, and 到了 waits for the next one.
  await vi.advanceTimersByTimeAsync(3_600_000)
  await comeBack()
  say('到了')
  await reconnect()
  expect(Socket.all.map(socket => socket.messages().map(({ content }) => content))).toEqual([['出发'], ['到了']])
})

test('what was said just before the signal went may be lost: the user sees it, and can send it again', async () => {
  const { ctrl, say } = await talking()
  say('出发')
  // Any frame from the server confirms what was sent before it. So 出发 is settled, while 到了 is
  // still unconfirmed when the connection drops.
  last().say({ cmd: 2 })
  say('到了')
  await reconnect()
  const [heard, lost] = ctrl.conversation.messages
  expect([heard.state, lost.state]).toEqual([undefined, 'unsure'])
  // An unsure message is not sent again by itself, as it may have arrived and would then be read
  // twice.
  expect(last().messages()).toEqual([])
  void ctrl.unsent(lost)
  await tapSheet('重新发送')
  expect(last().messages()).toMatchObject([{ content: '到了' }])
  expect(lost.state).toBeUndefined()
})

test('what was said just before the signal went is in no doubt once the server lists it', async () => {
  const { ctrl, say } = await talking()
  for (const text of ['到了', '收到', '收到']) say(text)
  // The server's clock is five seconds ahead here; `alikeIn` takes times less than a minute apart
  // as the same.
  const listed = (content: string) => ({ id: 'u-liwei', username: '李伟', timestamp: Date.now() + 5000, content })
  answer('GET /im/getHistoryMessage', () => [listed('到了'), listed('收到')])
  await reconnect()
  // 到了 was said once and is listed once, so it is settled. 收到 was said twice but is listed once,
  // and nobody can tell which was lost: both stay unsure.
  expect(ctrl.conversation.messages.map(({ state }) => state)).toEqual([undefined, 'unsure', 'unsure'])
})

test('what was said just before the user left, or the phone ended the client, may be lost too', async () => {
  const { say } = await talking()
  for (const text of ['出发', '到了']) {
    say(text)
    // Only the first message is followed by a sign of the server, so only that one is confirmed.
    if (text === '出发') last().say({ cmd: 2 })
  }
  forgetUser()
  await connected()
  const { messages } = conversationWith('friend', 'u-wangfang')
  // The doubt has to survive in storage, as the new login reads the conversations back from the
  // phone.
  expect(messages.map(({ content, state }) => [content, state])).toEqual([
    ['出发', undefined],
    ['到了', 'unsure'],
  ])
})

test('an address that cannot be used is tried twice', async () => {
  Socket.refuse = true
  signIn('liwei')
  context.websocketurl = 'chat'
  startChat()
  await vi.advanceTimersByTimeAsync(60_000)
  // A minute leaves time for many retries two seconds apart, yet there is just one.
  expect(Socket.all).toHaveLength(2)
})

test('pictures and recordings go up first, and wait on the phone until they can', async () => {
  const { ctrl, say } = await talking()
  const photo = localFile('a.jpg')
  client.script['Camera takePicture'] = photo
  answer(upload, silence)
  await ctrl.sendPicture()
  await settled()
  // The upload fails while the chat is connected, so the state is `failed` rather than `waiting`;
  // the file stays for another attempt.
  expect(ctrl.conversation.messages[0]).toMatchObject({ state: 'failed', file: photo })
  expect(client.files.has(photo)).toBe(true)
  const given = localFile('wrong.jpg')
  client.script['Camera takePicture'] = given
  await ctrl.sendPicture()
  await settled()
  void ctrl.unsent(ctrl.conversation.messages[1])
  await tapSheet('删除')
  expect(ctrl.conversation.messages).toHaveLength(1)
  // Deleting the message must delete its photo, which nothing would refer to any more.
  expect(client.files.has(given)).toBe(false)

  answer(upload, () => uploaded('1'))
  const sound = localFile('b.amr')
  // `limit` never resolves, so the recording ends only when the button is released.
  client.script['Recorder start'] = { stop: async () => sound, discard: vi.fn(), limit: new Promise(() => {}) }
  answer('POST /user/audioRecorderUploadIM', () => ({ status: 0, t: { voiceSrc: '/v/1' } }))
  void ctrl.talk.press()
  // 3.5 seconds are shown as 3s in the entry checked below.
  await vi.advanceTimersByTimeAsync(3500)
  await ctrl.talk.release()
  say('听到吗')
  await reconnect()
  // The first connection carried the recording and the text; the failed photo follows on the
  // second, as `opened` sends what is unsent.
  const [spoken, typed] = Socket.all[0].messages()
  expect(spoken).toMatchObject({
    pcContent: '/v/1',
    content: expect.stringMatching(/^\[pre id=\d+\.amr .*width:120px.*\]3s/),
  })
  expect(typed).toMatchObject({ content: '听到吗', pcContent: '' })
  expect(last().messages()).toMatchObject([{ to: 'u-wangfang', content: 'img[http://chat.test/1.jpg]', pcContent: '' }])
  // Each file is deleted once it is uploaded, so none is left on the phone.
  expect(client.files.size).toBe(0)

  last().drop()
  feedback.toasts.splice(0)
  answer(upload, silence)
  await ctrl.sendPicture()
  await settled()
  // Without a connection `deliver` does not even try the upload: the photo waits, and no failure
  // is reported.
  expect(ctrl.conversation.messages.at(-1)).toMatchObject({ state: 'waiting' })
  expect(toasts(), 'nothing asks to try again what goes out by itself').toEqual([])
})

test('a photo that failed on a weak signal goes out when the user comes back, also on the same connection', async () => {
  const { ctrl } = await talking('group')
  answer(upload, silence)
  await ctrl.sendPicture()
  await settled()
  answer(upload, () => uploaded('1'))
  await comeBack()
  await settled()
  // The connection was heard recently, so `comeBack` keeps it and sends the failed photo on it.
  expect(Socket.all).toHaveLength(1)
  expect(last().messages()).toMatchObject([{ to: 'g-tq', content: 'img[http://chat.test/1.jpg]' }])
})

test('what is said of a photo does not overtake it, unless the photo takes long', async () => {
  const { ctrl, say } = await talking('group')
  const arrive: ((name: string) => void)[] = []
  // Each upload stays open until the test calls its entry in `arrive`, which lets the second photo
  // finish before the first.
  answer(upload, () => new Promise<string>(resolve => arrive.push(name => resolve(uploaded(name)))))
  async function show(text: string) {
    client.script['Camera takePicture'] = localFile(`${text}.jpg`)
    await ctrl.sendPicture()
    await settled(say(text))
  }
  const said = () =>
    last()
      .messages()
      .map(({ content }) => content)
  await show('这是005号的')
  await show('这是009号的')
  arrive[1]('009')
  await settled()
  // The photo of 009 is up, but it waits for the text before it, which waits for the photo of 005.
  expect(said()).toEqual([])
  arrive[0]('005')
  await settled()
  const both = ['img[http://chat.test/005.jpg]', '这是005号的', 'img[http://chat.test/009.jpg]', '这是009号的']
  expect(said()).toEqual(both)

  await show('先不要登塔')
  expect(said()).toEqual(both)
  // 15 seconds is `longestWait`: the text goes out although its photo is still going up.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(said()).toEqual([...both, '先不要登塔'])
})

test.each(['重新发送', '删除'])('%s comes too late for a message that the connection has sent meanwhile', async way => {
  const { ctrl } = await talking()
  answer(upload, silence)
  await ctrl.sendPicture()
  await settled()
  // The sheet is opened while the photo is still `failed`, and answered only after the
  // reconnection has sent it.
  void ctrl.unsent(ctrl.conversation.messages[0])
  answer(upload, () => uploaded('1'))
  await reconnect()
  await tapSheet(way)
  await settled()
  // One frame and one message: the late tap neither sends the photo twice nor removes it from the
  // conversation.
  expect(last().messages()).toHaveLength(1)
  expect(ctrl.conversation.messages).toHaveLength(1)
})

test('a photo that is deleted while it goes up is not sent; one whose user logs out meanwhile is, when he is back', async () => {
  const { ctrl } = await talking()
  async function takePhoto() {
    await ctrl.sendPicture()
    await settled()
  }
  answer(upload, silence)
  await takePhoto()
  void ctrl.unsent(ctrl.conversation.messages[0])
  let arrive = (_answer: string) => {}
  answer(upload, () => new Promise<string>(resolve => (arrive = resolve)))
  // The new connection starts the upload again, and it now hangs until `arrive` is called.
  await reconnect()
  await tapSheet('删除')
  await settled(arrive(uploaded('deleted')))
  // After an upload `isStillIn` is asked again, and a deleted message goes no further.
  expect(last().messages()).toEqual([])

  await takePhoto()
  // The next login uploads the photo anew and overwrites `arrive`, so the old upload's resolver
  // has to be kept.
  const arriveTooLate = arrive
  forgetUser()
  await settled()
  await connected()
  await settled(arriveTooLate(uploaded('first')))
  await settled(arrive(uploaded('second')))
  // The first upload belongs to a conversation of the ended session and is dropped; only the
  // second one sends, so the photo does not arrive twice.
  expect(last().messages()).toMatchObject([{ content: 'img[http://chat.test/second.jpg]' }])
})

test('long messages leave room for drafts, and what waits to be sent stays', async () => {
  const { say } = await talking('group')
  last().drop()
  say('收到')
  // A new socket exists by now but is never accepted, so 收到 goes on waiting while the frames come
  // in.
  await vi.advanceTimersByTimeAsync(2000)
  for (const sender of ['u-wangfang', 'u-nobody', 'g-tq'].flatMap(one => Array(30).fill(one) as string[]))
    last().say({ cmd: 5, sender, groupid: sender === 'g-tq' ? sender : '' }, 'x'.repeat(20_000))
  const kept = storedList(`${chatAccount}_chat`)
  // Of 30 messages each, the phone stores the latest two; the group has a third because its
  // waiting message must not be lost.
  expect(kept.map(one => one.messages.length)).toEqual([3, 2, 2])
  expect(kept[0].messages[0]).toMatchObject({ content: '收到', state: 'waiting' })
  // Only the stored copy is shortened; the running chat still has them all.
  expect(chat.conversations[1].messages).toHaveLength(30)
  // a conversation stays in the list, however long its latest message is
  last().say({ cmd: 5, sender: 'u-wangfang' }, 'x'.repeat(60_000))
  // A single message of 60,000 characters is stored cut to 501 instead of pushing its conversation
  // out.
  expect(storedList(`${chatAccount}_chat`)[0].messages.map(one => one.content.length)).toEqual([501])
})

// The times come as nothing, as milliseconds in a string, or as an English date; all must lead to
// the right key.
test.each([
  ['', undefined],
  ['1766800000000', 1_766_800_000_000],
  ['Dec 27, 2026 9:00:00 AM', new Date(2026, 11, 27, 9).getTime()],
])('a colleague who says the same twice at "%s" is heard twice', async (sendTime, timestamp) => {
  await connected()
  const missed = { fromUserId: 'u-wangfang', content: '收到' }
  answer('POST /user/getOffLineMsg', () => [{ ...missed, sendTime }])
  await showMissed()
  // The same words a minute later have another key and are shown. Without a time, no message is
  // taken for a repetition.
  const later = timestamp ? String(timestamp + 60_000) : ''
  answer('POST /user/getOffLineMsg', () => [{ ...missed, sendTime: later }])
  await showMissed()
  const { messages } = conversationWith('friend', 'u-wangfang')
  expect(messages.map(one => one.timestamp)).toEqual([timestamp, timestamp && timestamp + 60_000])
})

test('a full phone neither stops a message nor keeps its text for a second one; who has to wait is told', async () => {
  const { ctrl, say } = await talking()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const full = vi.spyOn(locals, 'setObject').mockImplementation(() => {
    throw new DOMException('exceeded the quota', 'QuotaExceededError')
  })
  await settled(say('到了'))
  expect(ctrl.text.value).toBe('')
  expect(last().messages()).toMatchObject([{ content: '到了' }])
  // The message is out, so the user loses nothing that he would have to act on.
  expect(toasts()).toEqual([])
  const isFull = '手机存储空间不足，记录未保存，请清理后重试!'
  answer(upload, silence)
  await ctrl.sendPicture()
  await settled()
  // A photo that could not go up depends on the phone's storage, so here the full phone matters
  // and is reported.
  expect(toasts()).toContain(isFull)
  feedback.toasts.splice(0)
  last().drop()
  await settled(say('等网络'))
  expect(toasts()).toEqual([isFull])
  full.mockRestore()
})

test('a photo that was drawn on is sent as it was drawn; without a drawing nothing is', async () => {
  const { ctrl } = await talking()
  answer(upload, silence)
  // A function, so that each round gets a photo of its own.
  client.script['Camera takePicture'] = () => localFile('a.jpg')
  goto('newJstx')
  // The first round leaves the drawing screen with nothing, the second hands back a drawing.
  for (const drawn of [undefined, new Blob(['drawn'])]) {
    await settled(ctrl.sendMarked())
    expect(shownScreen()).toMatchObject({ name: 'wpaint', params: { item: 'file:///data/a.jpg' } })
    if (drawn) shownScreen()!.params.answer(drawn)
    else back()
    await settled()
  }
  expect(ctrl.conversation.messages).toHaveLength(1)
  // The photos as taken are gone in both rounds; the drawn one remains, as its upload has failed.
  expect(await Promise.all([...client.files.values()].map(file => file.text()))).toEqual(['drawn'])
})

test('a user who leaves takes his chat along, and finds it again', async () => {
  await connected()
  last().say({ cmd: 5, sender: 'u-wangfang' }, '只给李伟')
  // Kept here, as `last()` may mean another socket after the next login.
  const his = last()
  forgetUser()
  await settled()
  expect(his.readyState).toBe(3)
  expect(chat.conversations).toEqual([])
  signIn('wangfang')
  startChat()
  expect(conversationWith('friend', 'u-wangfang').messages).toEqual([])
  forgetUser()
  await settled()
  // on another deployment the same id is somebody else's
  const { serverUrl } = context
  signIn('liwei')
  // Conversations are stored per deployment and user, so the changed address must not find those
  // of 李伟.
  context.serverUrl = serverUrl.replace('demo.test', 'demo.test:80')
  startChat()
  expect(heard()).toEqual([])
  context.serverUrl = serverUrl
  forgetUser()
  signIn('liwei')
  startChat()
  // No clock is advanced: `startChat` restores the conversations at once, before it connects.
  expect(heard()).toEqual([{ id: 'u-wangfang', unread: 1, said: ['只给李伟'] }])
})

test("missed messages of groups come even when people's cannot be marked as read", async () => {
  await connected()
  answer('POST /user/getOffLineMsg', () => [{ fromUserId: 'u-wangfang', content: '在吗' }])
  answer('POST /user/readOffLineMsg', () => new Reply(404))
  answer('POST /user/getGroupOffLineMsg', () => [{ groupId: 'g-tq', content: '收工' }])
  await showMissed()
  // The requests for people and for groups run side by side, so their order is left open.
  expect(heard().flatMap(one => one.said)).toEqual(expect.arrayContaining(['在吗', '收工']))
  expect(toasts()).toEqual(['离线消息已收到，但未能在服务器上标为已读'])
})

// the last test, as `background` begins a chat with each login from here on
test('a chat whose server could not be asked for at the login begins when the user comes back to the app', async () => {
  let resume = () => {}
  phone.onResume = tell => (resume = tell)
  await import('./background')
  signIn('liwei')
  answer('GET /getAppSetting', silence)
  void start()
  await vi.advanceTimersByTimeAsync(1000)
  // The setting could not be fetched, so `connect` gave up without an address.
  expect(Socket.all).toHaveLength(0)
  answer('GET /getAppSetting', () => ({ t: { value: 'ws://chat.test/im' } }))
  // Coming back runs `connect` again, which asks for the setting anew because the address is still
  // empty.
  resume()
  await vi.advanceTimersByTimeAsync(1000)
  await settled()
  expect(Socket.all).toHaveLength(1)
})

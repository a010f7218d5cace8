import { nextTick } from 'vue'
import { context, onLogout } from '@/core/context'
import { deploymentReady } from '@/core/deployments'
import { feedback, once, toast } from '@/core/feedback'
import { deleteFileByPath } from '@/core/helpers'
import { type Answer, httpBare, ok, RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { isOffLine } from '@/core/offlineMode'
import { currentScreen } from '@/core/screens'
import { getAppSetting } from '@/core/settings'
import { upload, whyNotSent } from '@/core/upload'
import { phone } from '@/plugins/phone'
import { markMissedRead } from './assumed'
import { chatConnection } from './connection'
import { type ChatType, contactsOf, imObj, loadContacts, personOf, renewPicture } from './contacts'
import {
  addMessage,
  chat,
  type Conversation,
  conversationWith,
  keepConversations,
  lastLine,
  type Message,
  milliseconds,
  restoreConversations,
  titleOf,
} from './conversations'
import { chatFrame, cmd, decodeBody, decodeModel, heartbeatAnswer, loginFrame } from './frames'
import { pictureEntry, voiceEntry } from './markup'

declare module '@/core/context' {
  interface Context {
    /** True once the chat connection has been started for this login. */
    IMConnectionFlag?: boolean
  }
}

// ---- the session ----------------------------------------------------------------------------------------------

const connection = chatConnection(() => context.websocketurl, { opened, arrived, dropped })

/** Runs once for each login; in offline mode it does nothing, and runs again when that ends. */
export function startChat() {
  const { id } = context.user
  if (!id || (context.IMConnectionFlag && imObj.currentsession === id) || isOffLine()) return
  context.IMConnectionFlag = true
  useChatOf(id)
  void loadContacts()
  setTimeout(() => void connect(), 800)
}
function useChatOf(userId: string) {
  connection.end()
  contactsOf(userId)
  restoreConversations()
}
// nobody goes on receiving under the name of a user who has left
onLogout(() => useChatOf(''))
// a connection may look open long after the signal is gone: what is sent meanwhile would be lost
phone.onNetwork(online => (online ? void connect() : connection.drop()))

/** Connects where no connection is there or on its way. */
export async function connect() {
  const user = imObj.currentsession
  if (!user) return
  await deploymentReady()
  context.websocketurl ||= (await getAppSetting('platform_imserver'))?.value ?? ''
  if (context.websocketurl && user === imObj.currentsession) connection.open()
}

function opened() {
  chat.connected = true
  connection.send(loginFrame(imObj.currentsession, navigator.userAgent))
  sendUnsent()
  void showMissed()
}
function sendUnsent() {
  for (const conversation of chat.conversations) {
    const unsent = conversation.messages.filter(message => message.state)
    for (const message of unsent) void deliver(conversation, message)
  }
}
function dropped() {
  chat.connected = false
}

// ---- what comes in --------------------------------------------------------------------------------------------

function arrived(bytes: Uint8Array) {
  let frame, body
  try {
    frame = decodeModel(bytes)
    body = decodeBody(frame.content)
  } catch {
    return
  }
  const { sender, groupid } = frame
  if (frame.cmd === cmd.heartbeat) return void connection.send(heartbeatAnswer())
  if (sender === imObj.currentsession) return
  if (frame.cmd === cmd.online || frame.cmd === cmd.offline) {
    chat.online[sender] = frame.cmd === cmd.online
    return
  }
  // without a sender or a group a message belongs to no conversation
  if (!groupid && !sender) return
  const { username = '', avatar = '' } = personOf(sender) ?? {}
  const message = { username, avatar, content: body.content, timestamp: milliseconds(frame.timestamp) }
  void announce(show(groupid ? 'group' : 'friend', groupid || sender, message))
}

function show(type: ChatType, id: string, message: Message) {
  const to = conversationWith(type, id)
  to.unread++
  addMessage(to, message)
  renewPicture(message.avatar)
  return to
}
/** Shows a message in one line to a user who is on another screen, unless that has something to say itself. */
async function announce(to: Conversation) {
  await nextTick()
  if (to.unread && currentScreen() !== 'newJstx' && !feedback.toasts.length)
    toast(`${titleOf(to)}：${lastLine(to).slice(0, 40)}`)
}

/** A message that the server has kept for the user: a person's has the first two members, a group's the next two. */
interface Missed {
  fromUserId?: string
  username?: string
  groupId?: string
  fromUserName?: string
  avatar?: string
  content?: string
  sendTime?: string | number
}
/** Shows what came while the user was away; people's messages and groups' do not wait for each other. */
export const showMissed = once(async () => {
  await Promise.allSettled([
    showMissedOf('friend', '/user/getOffLineMsg'),
    showMissedOf('group', '/user/getGroupOffLineMsg'),
  ])
})
async function showMissedOf(type: ChatType, url: string) {
  const userId = imObj.currentsession
  const list = asList(await httpBare<Missed[]>({ method: 'post', url, params: { userId } }))
  if (userId !== imObj.currentsession || !list.length) return
  // the server sends messages again where it was not reached to mark them as read
  const shown = new Set(chat.conversations.flatMap(({ id, messages }) => messages.map(message => keyOf(id, message))))
  for (const entry of list) {
    const [from, username] = type === 'group' ? [entry.groupId, entry.fromUserName] : [entry.fromUserId, entry.username]
    if (!from) continue
    const timestamp = milliseconds(entry.sendTime)
    const message = { username: username ?? '', avatar: entry.avatar ?? '', content: entry.content ?? '', timestamp }
    // without a time nobody can tell a second "收到" from the first: it is shown
    const isShown = timestamp && shown.has(keyOf(String(from), message))
    if (!isShown) show(type, String(from), message)
  }
  await markMissedRead(type, userId, list.length)
}
/** What tells a message of a conversation from the others. */
const keyOf = (id: string, { timestamp, content, mine }: Message) => [id, timestamp, !!mine, content].join()

// ---- what goes out --------------------------------------------------------------------------------------------

/** Puts an own message into a conversation and sends it; without a connection it goes out when there is one again. */
export function send(to: Conversation, what: Pick<Message, 'content' | 'file' | 'seconds'>) {
  const { username = context.user.empName, avatar = '' } = imObj.initData.mine
  const message = { username, avatar, mine: true, timestamp: Date.now(), state: 'waiting' as const, ...what }
  return deliver(to, addMessage(to, message))
}

export async function deliver(to: Conversation, message: Message) {
  if (message.state === 'sending') return
  if (message.file && !(await bringUp(message))) return
  message.state = sendMsg(to, message) ? undefined : 'waiting'
  keepConversations()
}
function sendMsg({ type, id }: Conversation, { content, pcContent }: Message) {
  const receiver = type === 'group' ? { groupid: id } : { receiver: id }
  return connection.send(chatFrame(imObj.currentsession, receiver, { content, pcContent }))
}

/** Brings the file of a message to its server; it leaves the phone when the server has it. */
async function bringUp(message: Message) {
  const user = imObj.currentsession
  const file = message.file!
  message.state = 'sending'
  try {
    const stored = await (message.seconds === undefined ? putPicture(file) : putVoice(file, message.seconds))
    // the user has left meanwhile: it goes up again when he is back
    if (user !== imObj.currentsession) return false
    Object.assign(message, stored, { file: undefined })
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) console.warn('not sent', failure)
    toast(whyNotSent(failure) ?? '', 'bottom')
    message.state = chat.connected ? 'failed' : 'waiting'
    return false
  }
  keepConversations()
  void deleteFileByPath(file)
  return true
}
async function putPicture(file: string) {
  const { serveIP, servePort } = context
  const url = `http://${serveIP}:${servePort}/QAV/upload/uploadFile?userId=${encodeURIComponent(imObj.currentUser)}`
  // the chat server puts a stray backslash into its answer
  const mend = (answer: string) => answer.replace('\\', '')
  const { data } = await upload<{ data?: { src?: string } }>({ url, file, mend })
  if (!data?.src) throw new Error('picture refused')
  return { content: pictureEntry(data.src) }
}
async function putVoice(file: string, seconds: number) {
  const url = '/user/audioRecorderUploadIM'
  const answer = await upload<Answer<{ voiceSrc: string }>>({ url, file, mime: 'audio/amr' })
  if (!ok(answer, '0')) throw new Error('recording refused')
  return { content: voiceEntry(`${Date.now()}.amr`, seconds), pcContent: answer.t.voiceSrc }
}

import { nextTick } from 'vue'
import { context, onLogout } from '@/core/context'
import { deploymentReady } from '@/core/deployments'
import { feedback, once, toast } from '@/core/feedback'
import { type Answer, httpBare, ok, RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { isOffLine } from '@/core/offlineMode'
import { currentScreen } from '@/core/screens'
import { getAppSetting } from '@/core/settings'
import { upload, whyNotSent } from '@/core/upload'
import { toBeSent } from '@/domain/local/messages'
import { deleteFileByPath } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { markMissedRead } from './assumed'
import { loggedMessages } from './chatLog'
import { chatConnection } from './connection'
import { type ChatType, imObj, loadContacts, personOf, renewPicture, showContactsOf } from './contacts'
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
  settleUnconfirmed,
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

/** The id of the user who chats; empty while nobody is logged in. */
const ownId = () => imObj.currentsession

// ---- the session ----------------------------------------------------------------------------------------------

const connection = chatConnection(() => context.websocketurl, { opened, received, dropped })
/** When the chat server was last heard. It sends a heartbeat from time to time. */
let heardAt = 0

/** Begins the chat of the user who has logged in, unless it has begun already. In offline mode it does nothing. */
export function startChat() {
  const { id } = context.user
  const hasBegun = context.IMConnectionFlag && ownId() === id
  if (!id || hasBegun || isOffLine()) return
  context.IMConnectionFlag = true
  switchUser(id)
  void loadContacts()
  // after the home's first requests
  setTimeout(() => void connect(), 800)
}
/** Ends the last user's chat, and shows the conversations that the phone keeps for `userId`; none when it is empty. */
function switchUser(userId: string) {
  connection.end()
  showContactsOf(userId)
  restoreConversations()
}
onLogout(() => switchUser(''))
phone.onNetwork(online => {
  if (online) return void connect()
  // without a network a connection may go on looking open, and what is sent on it would be lost
  connection.drop()
})

/** Connects to the chat server, unless a connection is there or on its way. */
export async function connect() {
  const user = ownId()
  if (!user) return
  await deploymentReady()
  context.websocketurl ||= (await getAppSetting('platform_imserver'))?.value ?? ''
  // somebody else may have logged in meanwhile
  if (context.websocketurl && user === ownId()) connection.open()
}

const longSilence = 5 * 60_000
/**
 * The user has come back to the app. In his pocket a connection may have died without a word: it goes on looking open,
 * and what is sent on it would be lost. Or there is none yet, as the login had too weak a signal.
 */
export function comeBack() {
  if (Date.now() - heardAt > longSilence) connection.drop()
  // a photo may have had too weak a signal, yet the connection has lasted: no new one sends it then
  else if (chat.connected) sendUnsent()
  return connect()
}

function opened() {
  heardAt = Date.now()
  chat.connected = true
  connection.send(loginFrame(ownId(), navigator.userAgent))
  sendUnsent()
  void lookUpUnsure()
  void showMissed()
}
function sendUnsent() {
  for (const conversation of chat.conversations) {
    const unsent = conversation.messages.filter(toBeSent)
    for (const message of unsent) void deliver(conversation, message)
  }
}
function dropped() {
  chat.connected = false
  settleUnconfirmed('unsure')
}

/** A message that the server did not list is not looked up again at each new connection: the list is long. */
const lookedUp = new WeakSet<Message>()
/** Messages that went out right before the connection dropped may have arrived: the server lists those that have. */
async function lookUpUnsure() {
  const isToLookUp = (message: Message) => message.state === 'unsure' && !lookedUp.has(message)
  const inDoubt = chat.conversations.filter(({ messages }) => messages.some(isToLookUp))
  const lookUp = async (conversation: Conversation) => {
    const logged = await loggedMessages(conversation, { quiet: true })
    for (const message of conversation.messages.filter(isToLookUp)) {
      lookedUp.add(message)
      // of two equal messages in one minute, one may be lost: the server must list as many as the phone has
      if (alikeIn(logged, message) >= alikeIn(conversation.messages, message)) message.state = undefined
    }
    keepConversations()
  }
  await Promise.allSettled(inDoubt.map(lookUp))
}
/** How many of the user's messages say the same at about the same time; the server's clock is not the phone's. */
const alikeIn = (messages: Message[], { content, timestamp = 0 }: Message) =>
  messages.filter(
    other => other.mine && other.content === content && Math.abs((other.timestamp ?? 0) - timestamp) < 60_000,
  ).length

// ---- what comes in --------------------------------------------------------------------------------------------

function received(bytes: Uint8Array) {
  heardAt = Date.now()
  settleUnconfirmed()
  const frame = readFrame(bytes)
  if (!frame) return
  const { sender, groupid, text } = frame
  if (frame.cmd === cmd.heartbeat) return void connection.send(heartbeatAnswer())
  // the user's own messages are shown already
  if (sender === ownId()) return
  if (frame.cmd === cmd.online || frame.cmd === cmd.offline) {
    chat.online[sender] = frame.cmd === cmd.online
    return
  }
  // without a sender or a group a message belongs to no conversation
  if (!groupid && !sender) return
  const { username = '', avatar = '' } = personOf(sender) ?? {}
  const message = { username, avatar, content: text, timestamp: milliseconds(frame.timestamp) }
  const conversation = addReceived(groupid ? 'group' : 'friend', groupid || sender, message)
  void announce(conversation)
}
/** A frame, and the text of its message. Bytes that are no frame of the chat are ignored. */
function readFrame(bytes: Uint8Array) {
  try {
    const frame = decodeModel(bytes)
    return { ...frame, text: decodeBody(frame.content).content }
  } catch {
    return undefined
  }
}

function addReceived(type: ChatType, id: string, message: Message) {
  const conversation = conversationWith(type, id)
  conversation.unread++
  addMessage(conversation, message)
  // he may have changed his picture, which keeps its address: it is fetched anew
  renewPicture(message.avatar)
  return conversation
}
/** Shows the latest message in a toast, unless the user sees it anyway or another toast is being shown. */
async function announce(conversation: Conversation) {
  // by the next tick, a conversation that is open has marked its messages as read
  await nextTick()
  const isSeen = !conversation.unread || currentScreen() === 'newJstx'
  if (isSeen || feedback.toasts.length) return
  toast(`${titleOf(conversation)}：${lastLine(conversation).slice(0, 40)}`)
}

/** A message that the server has kept while the user was away. */
interface Missed {
  avatar?: string
  content?: string
  sendTime?: string | number

  // from a person
  fromUserId?: string
  username?: string

  // from somebody in a group
  groupId?: string
  fromUserName?: string
}
/** Shows what came while the user was away. If the messages of people fail, those of groups still come. */
export const showMissed = once(async () => {
  await Promise.allSettled([
    showMissedOf('friend', '/user/getOffLineMsg'),
    showMissedOf('group', '/user/getGroupOffLineMsg'),
  ])
})
async function showMissedOf(type: ChatType, url: string) {
  const userId = ownId()
  const list = asList(await httpBare<Missed[]>({ method: 'post', url, params: { userId } }))
  if (userId !== ownId() || !list.length) return
  // if `markMissedRead` failed the last time, the server sends the same messages again
  const shown = new Set(chat.conversations.flatMap(({ id, messages }) => messages.map(message => keyOf(id, message))))
  for (const missed of list) {
    const from = type === 'group' ? missed.groupId : missed.fromUserId
    const username = type === 'group' ? missed.fromUserName : missed.username
    if (!from) continue
    const timestamp = milliseconds(missed.sendTime)
    const message = { username: username ?? '', avatar: missed.avatar ?? '', content: missed.content ?? '', timestamp }
    // without a time nobody can tell a second "收到" from the first: it is shown
    const isShown = timestamp && shown.has(keyOf(String(from), message))
    if (!isShown) addReceived(type, String(from), message)
  }
  await markMissedRead(type, userId, list.length)
}
/** Tells a message from all others; `id` is that of its conversation. */
const keyOf = (id: string, { timestamp, content, mine }: Message) => [id, timestamp, !!mine, content].join()

// ---- what goes out --------------------------------------------------------------------------------------------

/** Puts a message of the user's own into a conversation, and sends it. */
export function send(to: Conversation, what: Pick<Message, 'content' | 'file' | 'seconds'>) {
  const { username = context.user.empName, avatar = '' } = imObj.initData.mine
  const message = { username, avatar, mine: true, timestamp: Date.now(), state: 'waiting' as const, ...what }
  return deliver(to, addMessage(to, message))
}

/**
 * The latest message of a conversation that is not out yet, as its photo or recording goes up. What is said after it
 * mostly speaks of it ("这是005号的"), and would stand before it on the phones of colleagues.
 */
const underWay = new WeakMap<Conversation, Promise<unknown>>()
/** On a weak signal a photo takes minutes: so many milliseconds later, what comes after it goes out all the same. */
const longestWait = 15_000

/** Uploads the file of a message and sends it. Without a connection it waits until there is one again. */
export async function deliver(to: Conversation, message: Message) {
  if (message.state === 'sending') return
  // an upload would only fail, and ask the user to try again what goes out by itself
  if (!chat.connected) {
    message.state = 'waiting'
    return keepConversations()
  }
  const before = underWay.get(to)
  if (!message.file && !before) return sendNow(to, message)
  const sent = sendInTurn(to, message, before)
  underWay.set(to, sent)
  await sent
  if (underWay.get(to) === sent) underWay.delete(to)
}
async function sendInTurn(to: Conversation, message: Message, before?: Promise<unknown>) {
  message.state = 'sending'
  if (message.file && !(await uploadFile(to, message))) return
  if (before) await Promise.race([before, new Promise(done => setTimeout(done, longestWait))])
  if (isStillIn(to, message)) sendNow(to, message)
}
/**
 * The user may have deleted a message meanwhile, or logged out: when he is back, `restoreConversations` has it waiting
 * again, with its file.
 */
const isStillIn = (to: Conversation, message: Message) =>
  chat.conversations.includes(to) && to.messages.includes(message)
function sendNow(to: Conversation, message: Message) {
  const isSent = sendMsg(to, message)
  message.state = isSent ? undefined : 'waiting'
  message.unconfirmed = isSent
  keepConversations()
}
function sendMsg({ type, id }: Conversation, { content, pcContent }: Message) {
  const receiver = type === 'group' ? { groupid: id } : { receiver: id }
  return connection.send(chatFrame(ownId(), receiver, { content, pcContent }))
}

/** Uploads a message's file, puts its address into the message, and deletes the file on the phone. */
async function uploadFile(to: Conversation, message: Message) {
  const file = message.file!
  try {
    const { seconds } = message
    const named = seconds === undefined ? await uploadPicture(file) : await uploadVoice(file, seconds)
    if (!isStillIn(to, message)) return false
    Object.assign(message, named, { file: undefined })
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) console.warn('not sent', failure)
    const reason = whyNotSent(failure)
    if (reason) toast(reason, 'bottom')
    message.state = chat.connected ? 'failed' : 'waiting'
    keepConversations()
    return false
  }
  keepConversations()
  void deleteFileByPath(file)
  return true
}
async function uploadPicture(file: string) {
  const { serveIP, servePort } = context
  // uploads go under the id that the contact list gives the user, which may differ from that of his login
  const url = `http://${serveIP}:${servePort}/QAV/upload/uploadFile?userId=${encodeURIComponent(imObj.currentUser)}`
  // the chat server puts a stray backslash into its answer
  const mend = (answer: string) => answer.replace('\\', '')
  const { data } = await upload<{ data?: { src?: string } }>({ url, file, mend, accepted: null })
  if (!data?.src) throw new Error('picture refused')
  return { content: pictureEntry(data.src) }
}
async function uploadVoice(file: string, seconds: number) {
  const url = '/user/audioRecorderUploadIM'
  const answer = await upload<Answer<{ voiceSrc: string }>>({ url, file, mime: 'audio/amr', accepted: null })
  if (!ok(answer, '0')) throw new Error('recording refused')
  // the name is made up here. The message carries it together with the recording's address, so the server can find the
  // recording when a player asks by name
  return { content: voiceEntry(`${Date.now()}.amr`, seconds), pcContent: answer.t.voiceSrc }
}

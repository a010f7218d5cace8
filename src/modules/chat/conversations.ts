import { nextTick, reactive, watchEffect } from 'vue'
import { context } from '@/core/context'
import { readDate } from '@/core/dates'
import { locals, storedList } from '@/core/locals'
import { unexpected } from '@/core/unexpected'
import { toBeSent } from '@/domain/local/messages'
import { deleteFileByPath } from '@/plugins/files'
import { chatAccount, type ChatType, groupOf, imObj, personOf } from './contacts'
import { summary } from './markup'

declare module '@/core/locals' {
  interface Stored {
    [key: `${string}_chat`]: Conversation[]
  }
}

export interface Message {
  /** The sender's name and picture, both empty when he is nobody the user knows. */
  username: string
  avatar: string
  content: string
  mine?: boolean
  /** Milliseconds; a message whose time cannot be read has none. */
  timestamp?: number
  /** Set on an own message until it has been sent; `unsure` when the connection dropped right after that. */
  state?: 'waiting' | 'sending' | 'failed' | 'unsure'
  /** Set on a sent message until the server is heard again: it confirms none, and the connection may have been dead. */
  unconfirmed?: boolean
  /** A picture or a recording on the phone, which goes up before the message can be sent. */
  file?: string
  /** Length of a recording. */
  seconds?: number
  /** Where the server keeps the recording. */
  pcContent?: string
}
/** When a message was sent, in whatever form a server says it. */
export function milliseconds(time: unknown) {
  const date = readDate(time)
  // "1766800000000" and "Dec 27, 2026 9:00:00 AM" are no dates to `readDate`
  const found = date ? date.getTime() : Number(time) || Date.parse(String(time))
  // NaN where the time cannot be read
  return found || undefined
}

export interface Conversation {
  type: ChatType
  id: string
  messages: Message[]
  unread: number
  /** What the user has typed and not sent yet. */
  typed?: string
}

export const chat = reactive({
  /** The latest first. */
  conversations: [] as Conversation[],
  /** Who has come online and has not left, by user id. */
  online: {} as Record<string, boolean>,
  connected: false,
})

watchEffect(() => {
  context.chatNum = chat.conversations.reduce((sum, { unread }) => sum + unread, 0)
})

/** How many messages of each conversation stay on the phone; the server has them all. */
const messagesKept = 100
/** How many characters of them stay: the phone's small store has to hold the drafts too. */
const charactersKept = { each: 50_000, together: 500_000 }
const key = () => `${chatAccount}_chat` as const
/** The newest messages that fit into `room` characters, and those that still have to be sent. */
function newestWithin(messages: readonly Message[], room: number) {
  let used = 0
  const newest = [...messages].reverse().flatMap((message, index) => {
    const { content, state } = message
    const fits = used + content.length <= room
    // what does not fit, and all that is older, is left out
    used = fits ? used + content.length : Infinity
    if (fits || state) return [message]
    // without a message a conversation would vanish from the list: its latest is shortened
    return index === 0 ? [{ ...message, content: content.replace(/^(.{500}).+/s, '$1…') }] : []
  })
  return newest.reverse()
}
export function keepConversations() {
  if (!imObj.currentsession) return
  let left = charactersKept.together
  const shortened = chat.conversations.map(conversation => {
    const messages = newestWithin(conversation.messages, Math.min(charactersKept.each, left))
    left -= messages.reduce((sum, { content }) => sum + content.length, 0)
    return { ...conversation, messages }
  })
  try {
    locals.setObject(key(), shortened)
  } catch (failure) {
    // the phone's store is full. The server has all that was sent: the user is only told if there is an unsent message,
    // which would be lost when the client ends. With a connection, a new message has gone out by the next tick
    const isUnsent = ({ state }: Message) => state === 'waiting' || state === 'failed'
    void nextTick(() => {
      const areSomeUnsent = chat.conversations.some(({ messages }) => messages.some(isUnsent))
      if (areSomeUnsent) unexpected(failure)
    })
  }
}
/**
 * The server has been heard again: what was sent before has arrived. With "unsure", the connection or the client has
 * ended before that.
 */
export function settleUnconfirmed(state?: 'unsure') {
  const sent = chat.conversations.flatMap(({ messages }) => messages.filter(({ unconfirmed }) => unconfirmed))
  // without signal this runs every two seconds: nothing to store then
  if (!sent.length) return
  for (const message of sent) Object.assign(message, { unconfirmed: undefined, state })
  keepConversations()
}
/** Begins with what the phone has of the user's conversations. */
export function restoreConversations() {
  const conversations = imObj.currentsession ? storedList(key()) : []
  // an upload that was cut when the client closed begins again
  for (const message of conversations.flatMap(({ messages }) => messages)) {
    if (toBeSent(message)) message.state = 'waiting'
  }
  Object.assign(chat, { conversations, online: {}, connected: false })
  settleUnconfirmed('unsure')
}

export function conversationWith(type: ChatType, id: string): Conversation {
  const isWanted = (conversation: Conversation) => conversation.type === type && conversation.id === id
  if (!chat.conversations.some(isWanted)) chat.conversations.push({ type, id, messages: [], unread: 0 })
  // taken from the list, where it is reactive
  return chat.conversations.find(isWanted)!
}
/** The latest message of the other person, which tells his name and picture where he is no contact of the user's. */
const latestReceived = ({ messages }: Conversation) => messages.findLast(message => !message.mine)

export function titleOf(conversation: Conversation) {
  const { type, id } = conversation
  if (type === 'group') return groupOf(id)?.groupname || '群聊'
  return personOf(id)?.username || latestReceived(conversation)?.username || '未知联系人'
}
export function faceOf(conversation: Conversation) {
  const { type, id } = conversation
  const name = titleOf(conversation)
  if (type === 'group') return { name, avatar: groupOf(id)?.avatar, online: false }
  const avatar = personOf(id)?.avatar ?? latestReceived(conversation)?.avatar
  return { name, avatar, online: chat.online[id] }
}

/** The latest message in one line. */
export function lastLine({ messages }: Conversation) {
  const { content = '', file, seconds } = messages.at(-1) ?? {}
  if (!file) return summary(content)
  return seconds === undefined ? '[图片]' : '[语音]'
}

/** Puts a message at the end of its conversation, and the conversation before all others. */
export function addMessage(to: Conversation, message: Message): Message {
  to.messages.push(message)
  const surplus = to.messages.length - messagesKept
  // the oldest go, unless they still have to be sent
  if (surplus > 0) to.messages = to.messages.filter(({ state }, index) => index >= surplus || state)
  chat.conversations.splice(chat.conversations.indexOf(to), 1)
  chat.conversations.unshift(to)
  keepConversations()
  // taken from the list, where it is reactive
  return to.messages.at(-1)!
}
/** Deletes an unsent message, with its file on the phone. */
export function removeMessage(from: Conversation, message: Message) {
  from.messages = from.messages.filter(other => other !== message)
  keepConversations()
  if (message.file) void deleteFileByPath(message.file)
}

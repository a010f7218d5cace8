import { reactive } from 'vue'
import { readDate } from '@/core/dates'
import { deleteFileByPath } from '@/core/helpers'
import { locals, storedList } from '@/core/locals'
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
  /** Set on an own message until it has been sent. */
  state?: 'waiting' | 'sending' | 'failed'
  /** A picture or a recording on the phone, which goes up before the message can be sent. */
  file?: string
  /** Length of a recording. */
  seconds?: number
  /** Where the server keeps it. */
  pcContent?: string
}
/** When a message was sent, in whatever form a server says it. */
export const milliseconds = (time: unknown) =>
  (readDate(time)?.getTime() ?? (Number(time) || Date.parse(String(time)))) || undefined

export interface Conversation {
  type: ChatType
  id: string
  messages: Message[]
  unread: number
}

export const chat = reactive({
  /** The latest first. */
  conversations: [] as Conversation[],
  /** Who has come online and has not left, by user id. */
  online: {} as Record<string, boolean>,
  connected: false,
})

/** How many messages of each conversation stay on the phone; the server has them all. */
const messagesKept = 100
/** How many characters of one conversation stay, and of all: the phone's small store has to hold the drafts too. */
const textKept = { each: 50_000, all: 500_000 }
const key = () => `${chatAccount}_chat` as const
export function keepConversations() {
  if (!imObj.currentsession) return
  let all = 0
  const kept = chat.conversations.map(conversation => {
    let room = Math.min(textKept.each, textKept.all - all)
    const messages = [...conversation.messages].reverse().flatMap((message, index) => {
      const { content, state } = message
      room -= content.length
      if (room >= 0) all += content.length
      // one that waits to be sent is nowhere else
      if (room >= 0 || state) return [message]
      // without its latest a conversation would go from the list, and leave its unread ones in the count
      return index ? [] : [{ ...message, content: content.replace(/^(.{500}).+/s, '$1…') }]
    })
    return { ...conversation, messages: messages.reverse() }
  })
  locals.setObject(key(), kept)
}
/** What an earlier release has kept names no deployment: it goes to the first on which its user chats. */
function takeOver(old: `${string}_chat`) {
  if (storedList(old).length) locals.setObject(key(), storedList(old))
  locals.remove(old)
}
/** Begins with what the phone has of the user's conversations. */
export function restoreConversations() {
  if (imObj.currentsession) takeOver(`${imObj.currentsession}_chat`)
  const conversations = imObj.currentsession ? storedList(key()) : []
  // an upload that the last run had begun begins again
  for (const { messages } of conversations) for (const message of messages) if (message.state) message.state = 'waiting'
  Object.assign(chat, { conversations, online: {}, connected: false })
}

export function conversationWith(type: ChatType, id: string): Conversation {
  const same = (one: Conversation) => one.type === type && one.id === id
  if (!chat.conversations.some(same)) chat.conversations.push({ type, id, messages: [], unread: 0 })
  return chat.conversations.find(same)!
}
export const titleOf = ({ type, id, messages }: Conversation) =>
  type === 'group'
    ? groupOf(id)?.groupname || '群聊'
    : personOf(id)?.username || messages.findLast(one => !one.mine)?.username || '未知联系人'

export const faceOf = (conversation: Conversation) => {
  const { type, id, messages } = conversation
  const known =
    type === 'group' ? groupOf(id)?.avatar : (personOf(id)?.avatar ?? messages.findLast(m => !m.mine)?.avatar)
  return { name: titleOf(conversation), avatar: known, online: type === 'friend' && chat.online[id] }
}

/** The latest message in one line. */
export function lastLine({ messages }: Conversation) {
  const { content = '', file, seconds } = messages.at(-1) ?? {}
  return file ? (seconds === undefined ? '[图片]' : '[语音]') : summary(content)
}

/** Puts a message at the end of its conversation, and the conversation before all others. */
export function addMessage(to: Conversation, message: Message): Message {
  to.messages.push(message)
  const spare = to.messages.length - messagesKept
  if (spare > 0) to.messages = to.messages.filter((one, index) => index >= spare || one.state)
  chat.conversations.splice(chat.conversations.indexOf(to), 1)
  chat.conversations.unshift(to)
  keepConversations()
  return to.messages.at(-1)!
}
/** Gives an unsent message up, and what the phone has kept for it. */
export function removeMessage(from: Conversation, message: Message) {
  from.messages = from.messages.filter(one => one !== message)
  keepConversations()
  if (message.file) void deleteFileByPath(message.file)
}

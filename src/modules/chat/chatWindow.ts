import { computed, onScopeDispose, watchEffect } from 'vue'
import { context } from '@/core/context'
import { choose, once, toast } from '@/core/feedback'
import { ask, goto, useShown } from '@/core/screens'
import { whenTyped } from '@/kit/list'
import { holdToTalk } from '@/kit/voice/holdToTalk'
import { takePicture } from '@/plugins/camera'
import { deleteFileByPath, files } from '@/plugins/files'
import { connect, deliver, send } from './chat'
import type { ChatType } from './contacts'
import { conversationWith, keepConversations, type Message, removeMessage, titleOf } from './conversations'

/** One conversation, with a person or a group. */
export function chatWindowCtrl({ type, id }: { type: ChatType; id: string }) {
  const conversation = conversationWith(type, id)
  const title = computed(() => titleOf(conversation))
  const text = computed({
    get: () => conversation.typed ?? '',
    set: typed => (conversation.typed = typed),
  })
  whenTyped(() => conversation.typed, keepConversations)
  onScopeDispose(keepConversations)
  const shown = useShown()
  // messages that come in while the conversation is shown count as read
  watchEffect(() => {
    if (!shown.value || !conversation.unread) return
    conversation.unread = 0
    keepConversations()
  })
  void connect()

  function sendText() {
    if (!text.value.trim()) return toast('请输入要发送的消息!', 'middle')
    const content = text.value
    // emptied first: `send` stores the conversation together with what is typed
    text.value = ''
    void send(conversation, { content })
  }
  const sendPicture = once(async () => {
    const file = await takePicture(context.photo.options)
    if (file) void send(conversation, { content: '', file })
  })
  /** Sends a photo with what the user has drawn on it. */
  const sendMarked = once(async () => {
    const taken = await takePicture(context.photo.options)
    if (!taken) return
    const drawn = await ask('wpaint', { item: taken })
    const file = drawn && (await files.save(`photos/mark_${Date.now()}.jpg`, drawn))
    void deleteFileByPath(taken)
    if (file) void send(conversation, { content: '', file })
  })
  const speak = (file: string, ms: number) => send(conversation, { content: '', file, seconds: Math.floor(ms / 1000) })
  const talk = holdToTalk(speak, {
    longest: 30,
    shortest: 800,
    tooShort: () => toast('录音时间太短', 'middle'),
  })
  /** Asks what is to become of a message that could not be sent, or may not have arrived. */
  async function unsent(message: Message) {
    const title = message.state === 'unsure' ? '消息可能未送达' : '消息未发送'
    const way = await choose(title, [{ text: '重新发送' }, { text: '删除' }])
    // it may have been sent meanwhile, as the connection came back
    if (!message.state) return
    if (way === 0) void deliver(conversation, message)
    if (way === 1) removeMessage(conversation, message)
  }
  const chatlog = () => goto('chatLog', { type, id, name: title.value })
  return { conversation, title, text, talk, sendText, sendPicture, sendMarked, unsent, chatlog }
}

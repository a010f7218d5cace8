import { computed, ref } from 'vue'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { connect, showMissed, startChat } from './chat'
import { type ChatType, imObj, loadContacts } from './contacts'
import { chat, type Conversation } from './conversations'
import { loadBox } from './msgBox'

/** The user's conversations, and everybody he can begin one with. */
export function newJstxCtrl() {
  const conversations = computed(() => chat.conversations.filter(({ messages }) => messages.length))
  /** The groups and the friends, by heading. */
  const contacts = computed(() => {
    const { friend, group } = imObj.initData
    const groups = group.map(({ id, groupname, avatar }) => ({ id, name: groupname, avatar }))
    const sections = friend.map(({ groupname, list }) => ({
      type: 'friend' as const,
      title: groupname || '好友',
      rows: list.map(({ id, username, avatar }) => ({ id, name: username, avatar })),
    }))
    return [{ type: 'group' as const, title: '群聊', rows: groups }, ...sections].filter(({ rows }) => rows.length)
  })
  /** How many requests in the message box wait for the user's answer. */
  const requests = ref(0)
  async function refresh() {
    void loadContacts()
    requests.value = (await loadBox()).filter(entry => entry.request).length
  }
  startChat()
  void connect()
  void showMissed()
  void refresh()
  // a friend may have been won on the screens that were opened from here
  whenOutdated(refresh)

  const tab = ref<'messages' | 'contacts'>(conversations.value.length ? 'messages' : 'contacts')
  const open = (type: ChatType, id: string) => goto('chatWindow', { type, id: String(id) })
  return {
    tab,
    conversations,
    contacts,
    requests,
    open,
    openAgain: ({ type, id }: Conversation) => open(type, id),
  }
}

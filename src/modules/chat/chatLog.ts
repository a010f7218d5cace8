/*
 * Fetches the stored history of one conversation and reshapes each entry into the `Message` form
 * that the chat uses. `chatLogCtrl` wraps that fetch in `loadOnce` and hands out its state beside
 * the list.
 */
import { ref } from 'vue'
import { context } from '@/core/context'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load/loadOnce'
import type { ChatType } from './contacts'
import { type Message, milliseconds } from './conversations'

interface Logged {
  /** Who sent it. */
  id: string
  username: string
  /** A path on the static file server. */
  avatar?: string
  /**
   * Goes through `milliseconds`, so a numeric string such as "1766800000000" is read too; a time
   * that cannot be read becomes undefined.
   */
  timestamp: string | number
  content: string
}
export interface LogParams {
  type: ChatType
  id: string
  name: string
}

/** Everything the server has of one conversation. */
export async function loggedMessages(
  { type, id }: Pick<LogParams, 'type' | 'id'>,
  { quiet = false } = {},
): Promise<Message[]> {
  const params = { type, id }
  const list = await httpBare<Logged[]>({ method: 'get', url: '/im/getHistoryMessage', params, quiet })
  return asList(list).map(({ id, username, avatar, content, timestamp }) => ({
    username: username ?? '',
    avatar: avatar ? context.serverStaticUrl + avatar : '',
    content: content ?? '',
    timestamp: milliseconds(timestamp),
    mine: String(id) === context.user.id,
  }))
}
export function chatLogCtrl(conversation: LogParams) {
  const messages = ref<Message[]>([])
  const state = loadOnce(async () => {
    // Assigned only once the whole answer is there: a failed request leaves the list as it was.
    messages.value = await loggedMessages(conversation)
  })
  return { state, messages }
}

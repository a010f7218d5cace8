import { showToastTop } from '@/core/feedback'
import { httpBare } from '@/core/http'
import type { ChatType } from './contacts'

// Requests that no real server is known to speak; docs/servers/ lists them.

const urls = { friend: '/user/readOffLineMsg', group: '/user/readGroupOffLineMsg' }
/** Tells the server how many of the messages that came while the user was away are on the phone now. */
export async function markMissedRead(type: ChatType, userId: string, count: number) {
  try {
    await httpBare({ method: 'post', url: urls[type], params: { userId, count }, quiet: true })
  } catch {
    showToastTop('离线消息已收到，但未能在服务器上标为已读')
  }
}

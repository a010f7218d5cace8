import { whenOutdated } from '@/core/renewal'
import type { MessageModule } from './messageInform'
import { messageList } from './messageList'

/** All messages of one module, read and unread. */
export function myNewsCtrl({ item }: { item: MessageModule }) {
  const list = messageList({ modulesId: item.id })
  whenOutdated(() => list.renew())
  return { list }
}

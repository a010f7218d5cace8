import type { MessageModule } from './messageInform'
import { messageList } from './messageList'

/** All messages of one module, read and unread. */
export const myNewsCtrl = ({ item }: { item: MessageModule }) => ({ list: messageList({ modulesId: item.id }) })

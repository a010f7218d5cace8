import { account } from '@/core/context'
import { storedList } from '@/core/locals'

/** Whether a chat message goes out by itself once there is a connection. If it may have arrived, the user decides. */
export const toBeSent = ({ state }: { state?: string }) => !!state && state !== 'unsure'
/** How many of his chat messages have not gone out. They wait until he is logged in on this phone again. */
export const messagesUnsent = () =>
  storedList(`${account()}_chat`)
    .flatMap(({ messages }) => messages)
    .filter(toBeSent).length

import { onOfflineEnd } from '@/core/offlineMode'
import { onSession } from '@/core/start'

// messages come in from the login on, not only once the chat is opened
const begin = async () => (await import('./chat')).startChat()
onSession(begin)
onOfflineEnd(begin)

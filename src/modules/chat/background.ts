import { onOfflineEnd } from '@/core/offlineMode'
import { onComeBack, onSession } from '@/core/start'

// messages come in from the login on, not only once the chat is opened
const begin = async () => (await import('./chat')).startChat()
onSession(begin)
onOfflineEnd(begin)
onComeBack(async () => (await import('./chat')).comeBack())

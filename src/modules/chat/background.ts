import { onSession } from '@/core/start'

// messages come in from the login on, not only once the chat is opened
onSession(async () => (await import('./chat')).startChat())

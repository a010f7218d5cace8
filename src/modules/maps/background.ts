import { onSession } from '@/core/start'

// a track that was recording when the client was closed goes on, whichever screen is opened
onSession(async () => (await import('./tracks/resume').catch(() => undefined))?.resumeTrack())

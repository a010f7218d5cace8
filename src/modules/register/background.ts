import { isOffLine } from '@/core/offlineMode'
import { onSession } from '@/core/start'

// a first start without a network cannot load it, nor ask for anything
onSession(async () => isOffLine() || (await import('./report/classes').catch(() => undefined))?.lookAhead())

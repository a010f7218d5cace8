import { context } from '@/core/context'
import { isOffLine } from '@/core/offlineMode'
import { onSession } from '@/core/start'

async function lookAhead() {
  if (!context.user.id || isOffLine()) return
  // a first start without a network cannot load it, nor ask for anything
  await (await import('./report/classes').catch(() => undefined))?.lookAhead()
}
// the home comes first
onSession(() => setTimeout(lookAhead, 3000))

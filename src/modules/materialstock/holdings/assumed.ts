import { context } from '@/core/context'
import type { Request } from '@/core/http'

/** No server is known to speak this: see docs/servers/. */
export const saveLySign = (id: string, signPath: string): Request => ({
  method: 'post',
  url: '/Material/saveLySign',
  params: { id, userId: context.user.id, signPath },
  timeout: 15_000,
})

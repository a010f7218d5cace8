import { http, type Params } from '@/core/http'

/** What no server is known to speak; see docs/servers/. */

/**
 * What was found for the points of one node; `lastNode` is the node that follows, and with status "2" there is none.
 */
export const saveNode = (family: 'company' | 'job', params: Params) =>
  http({ method: 'post', url: family === 'company' ? '/security/saveRecord2' : '/olvuJobRec/saveRecord2', params })

import { http, type Params } from '@/core/http'

/** What no server is known to speak; see docs/servers/. */

/** Sends the findings of one node. `lastNode` is the node that follows; status "2" says that there is none. */
export const saveNode = (family: 'company' | 'job', params: Params) =>
  http({ method: 'post', url: family === 'company' ? '/security/saveRecord2' : '/olvuJobRec/saveRecord2', params })

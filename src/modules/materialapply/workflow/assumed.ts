import type { Request } from '@/core/http'

/** What no server is known to speak: see docs/servers/. A row in another state is offered all its actions. */
export const currentStatus = { running: '01', passed: '02', returned: '03' }

/** The applicant's changes to a scrap application that has come back. */
export const saveBfTwoApp = (params: {
  id: string
  remark?: string
  applyTime?: string
  planReturnTime?: string
}): Request => ({
  method: 'post',
  url: '/Material/saveBfTwoApp',
  params,
  timeout: 60_000,
})

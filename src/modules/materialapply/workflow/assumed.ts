import type { Request } from '@/core/http'

// What no server is known to speak: see docs/servers/.

/** An application whose status is none of these has the buttons of all three. */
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

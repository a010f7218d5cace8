import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { pagedList } from '@/kit/list/pagedList'

/** The user's own reports, as the first generation of the screens lists them. */
const own = () => ({ doListType: '5', current: context.user.id, yjshType: '1', onFinish: '1' })
const pageSize = 10

/** Page by page, or those of today in one piece. */
export const ownReports = (today = false, start = true) =>
  pagedList<DangerRecord>(
    async pageNo => {
      const params = { ...own(), ...(today ? { todayFlag: '1' } : { pageNo, pageSize }) }
      const what = { method: 'get', url: '/user/historyDangerList', params } as const
      const answer = await http<{ list?: DangerRecord[]; count?: number }>(
        pageNo > 1 ? { ...what, timeout: 15_000 } : what,
      )
      if (!ok(answer, '1')) return
      const rows = asList(answer.t?.list)
      return { rows, more: !today && rows.length > 0 && pageNo * pageSize < Number(answer.t?.count ?? 0) }
    },
    { start },
  )

export async function getDangerCount() {
  const what = { method: 'get', url: '/danger/getDangerCountByEmp', params: own(), timeout: 15_000 } as const
  return Number((await http<number>(what)).t) || 0
}

export const gotoxqDetail = (item: DangerRecord) => goto('defectsShenHeDetail', { item })

import { context } from '@/core/context'
import { http } from '@/core/http'
import { goto } from '@/core/screens'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { counted, listScreen, pagedList, serverPage } from '@/kit/list'

/** The user's own reports, as the first generation of the screens lists them. */
const own = () => ({ doListType: '5', current: context.user.id, yjshType: '1', onFinish: '1' })
const history = { method: 'get', url: '/user/historyDangerList', success: '1' } as const

/** Page by page, for the second tab of a report form; `start` false leaves the first load to the screen. */
export const ownReports = ({ start = true } = {}) =>
  pagedList(
    pageNo =>
      serverPage<DangerRecord>(pageNo, {
        ...history,
        params: own(),
        paging: counted(10),
        timeout: pageNo > 1 ? 15_000 : undefined,
      }),
    { start },
  )

export function reportForTodayCtrl() {
  const screen = listScreen<DangerRecord>({
    title: '今日上报',
    pages: () => serverPage(1, { ...history, params: { ...own(), todayFlag: '1' } }),
    open: gotoxqDetail,
  })
  return Object.assign(screen, { own: true })
}

export async function getDangerCount() {
  const url = '/danger/getDangerCountByEmp'
  const { t } = await http<number>({ method: 'get', url, params: own(), timeout: 15_000 })
  return Number(t) || 0
}

/** Shows a report: `xq` stands for 详情 (detail) here. */
export const gotoxqDetail = (item: DangerRecord) => goto('defectsShenHeDetail', { item })

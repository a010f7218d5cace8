import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { gotoDetail } from '@/core/screens'
import { listFilter } from '@/kit/filter/listFilter'
import { rememberedEnd } from '@/kit/filter/periodFilter'
import { listScreen, serverPage, whileFull } from '@/kit/list'
import type { RegisterRow } from '../requests'
import { rowLook } from '../rows'

/** The hazards to be patrolled: at first all, because old ones need patrols too; after a reset those of this year. */
export function hazardTourListCtrl() {
  const newYear = () => `${getNowDate().slice(0, 4)}-01-01`
  const filter = listFilter(
    [
      { key: 'firstDateStr', param: 'startTime', label: '开始日期', date: {}, optional: true, cleared: newYear },
      { key: 'endDateStr', param: 'endTime', label: '结束日期', date: {}, optional: true, cleared: getNowDate },
    ],
    {
      resetSearches: true,
      // other lists with a period begin with the one that was chosen here
      search() {
        const { firstDateStr, endDateStr } = filter.form
        if (!firstDateStr || !endDateStr) return
        context.firstDateStr = firstDateStr
        context.endDateStr = rememberedEnd(endDateStr)
      },
    },
  )
  return listScreen<RegisterRow>({
    title: '隐患管控巡视',
    filter,
    pages: ({ pageNo, conditions }) =>
      serverPage(pageNo, {
        method: 'get',
        url: '/bemrDangerRecord/getHazardTourList',
        params: conditions,
        headers: { Accept: '*' },
        success: null,
        paging: whileFull(5),
      }),
    key: row => row.id,
    row: row => rowLook('hazard', row),
    open: row => gotoDetail('hazardTourDetail', row),
    actions: row => [
      { label: '巡视详情', run: () => gotoDetail('hazardTourDetail', row) },
      { label: '添加巡视', look: 'main', run: () => gotoDetail('hazardTourAdd', row) },
    ],
  })
}

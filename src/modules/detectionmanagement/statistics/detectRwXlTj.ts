import { context } from '@/core/context'
import { severalLines } from '@/domain/pick/userLines'
import { lastPeriod, periodConditions } from '@/domain/statistics/period'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list/listScreen'
import { grade } from './conditions'
import type { TaskListParams } from './detectRwTjList'
import { gotoRwTjDetail } from './rateRows'
import { type RateRow, type Station, statisticsPage } from './requests'

/** How far the detection tasks of each line have come: those of one station, or of all. */
export function detectRwXlTjCtrl({ yjzRwItem }: { yjzRwItem?: Station } = {}) {
  const { begin, end } = lastPeriod()
  let searched = false
  const filter = listFilter(
    [grade, { ...severalLines(), sticky: true }, ...periodConditions('beginCreateDate', 'endCreateDate')],
    { start: { beginCreateDate: begin, endCreateDate: end }, resetSearches: true },
  )
  const screen = listScreen<RateRow>({
    title: `${yjzRwItem?.deptName ?? ''}线路任务统计`,
    empty: '暂无检测任务',
    filter: {
      ...filter,
      // only a search names a page: until then all lines are shown
      search() {
        searched = true
        return filter.search()
      },
    },
    key: row => row.lineId ?? row.lineName ?? row,
    async pages({ pageNo, conditions: { voltageGrade, lineIds, ...range } }) {
      const page = await statisticsPage<RateRow>(pageNo, {
        method: 'get',
        url: '/olvuXjKpiTask/getXlDataList',
        params: {
          ...range,
          userId: context.user.id,
          deptId: yjzRwItem?.deptId || undefined,
          ...(searched && { voltageGrade, lineIds: lineIds || undefined, pageNo, pageSize: 8 }),
        },
        timeout: 15_000,
        success: '1',
      })
      // more rows than were asked for: the server does not page, and these are all
      return 'refused' in page ? page : { ...page, more: searched && page.rows.length === 8 }
    },
  })
  const range = () => ({ begin: filter.form.beginCreateDate, end: filter.form.endCreateDate })
  return { screen, gotoRwTjDetail: (preset: TaskListParams) => gotoRwTjDetail(range(), { ...preset, yjzRwItem }) }
}

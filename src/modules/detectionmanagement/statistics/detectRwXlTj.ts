import { context } from '@/core/context'
import { severalLines } from '@/domain/pick/userLines'
import { lastPeriod, periodConditions } from '@/domain/statistics/period'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list'
import { grade } from './conditions'
import type { TaskListParams } from './detectRwTjList'
import { gotoRwTjDetail } from './rateRows'
import { type RateRow, type Station, statisticsPage } from './requests'

/** How many detection tasks of each line are done, in one station or in all. */
export function detectRwXlTjCtrl({ yjzRwItem }: { yjzRwItem?: Station } = {}) {
  const { begin, end } = lastPeriod()
  /** Before the first search all lines come in one answer, after it in pages. */
  let hasSearched = false
  const filter = listFilter(
    [
      { ...grade, empties: ['lineIds', 'lineNames'] },
      severalLines(),
      ...periodConditions('beginCreateDate', 'endCreateDate'),
    ],
    { start: { beginCreateDate: begin, endCreateDate: end }, resetSearches: true },
  )
  const screen = listScreen<RateRow>({
    title: `${yjzRwItem?.deptName ?? ''}线路任务统计`,
    empty: '暂无检测任务',
    filter: {
      ...filter,
      search() {
        hasSearched = true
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
          ...(hasSearched && { voltageGrade, lineIds: lineIds || undefined, pageNo, pageSize: 8 }),
        },
        timeout: 15_000,
        success: '1',
      })
      // with more than eight rows the server has ignored the page, and these are all
      return 'refused' in page ? page : { ...page, more: hasSearched && page.rows.length === 8 }
    },
  })
  /** The dates as they stand in the filter's form, even if they have not been searched by yet. */
  const range = () => ({ begin: filter.form.beginCreateDate, end: filter.form.endCreateDate })
  return { screen, gotoRwTjDetail: (preset: TaskListParams) => gotoRwTjDetail(range(), { ...preset, yjzRwItem }) }
}

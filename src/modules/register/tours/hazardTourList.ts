import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { busy, confirm } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { gotoDetail } from '@/core/screens'
import { draftsNamed, dropDraft } from '@/kit/draft/keptDraft'
import { listFilter } from '@/kit/filter/listFilter'
import { rememberedEnd } from '@/kit/filter/periodFilter'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import { serverPage, whileFull } from '@/kit/list/serverPage'
import { detailOf, type RegisterRow } from '../requests'
import { rowLook } from '../rows'
import { tourDraft } from './tourDetail'

/**
 * Opens the patrol that was begun at a hazard, which the list does not have. True when the hazard is gone, and the user
 * has given up the patrol. He reads what the server says: it may only be busy.
 */
async function goOn(id: string) {
  const answer = await busy('加载中...', () => http<RegisterRow>(detailOf({ what: 'hazard', server: 'main' }, id)))
  if (ok(answer, '1') && answer.t) return void gotoDetail('hazardTourAdd', answer.t)
  const why = (!ok(answer, '1') && refusalText(answer)) || '没有找到该隐患，可能已被删除'
  if (!(await confirm('提示', `${why}\n是否删除未提交的巡视记录？`, { ok: '删除', cancel: '保留', grave: true })))
    return false
  await dropDraft(tourDraft(id))
  return true
}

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
  /**
   * A hazard where a patrol was begun and not sent, or whose answer got lost. Once somebody has found it eliminated, it
   * leaves the list, and no row leads to that patrol any more.
   */
  function begunElsewhere() {
    const { loaded, rows } = screen.list
    const begun = loaded ? draftsNamed(tourDraft('')).map(({ name }) => name.slice(tourDraft('').length)) : []
    return begun.find(id => !rows.some(row => row.id === id))
  }
  const screen: ListScreen<RegisterRow> = listScreen<RegisterRow>({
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
    buttons() {
      const id = begunElsewhere()
      return [!!id && { label: '继续未提交的巡视记录', look: 'minor', run: () => goOn(id), after: 'reload' }]
    },
    renewsOnReturn: true,
  })
  return screen
}

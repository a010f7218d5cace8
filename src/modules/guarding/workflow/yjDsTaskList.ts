import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import type { DictItem } from '@/core/helpers'
import type { Params } from '@/core/http'
import { getPosition, type Position } from '@/core/position'
import { goto } from '@/core/screens'
import { listScreen } from '@/kit/list/listScreen'
import { serverSized } from '@/kit/list/serverSized'
import { type GuardedPoint, me, pointFilter, pointRow, timeout, travelToPoint } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The tab of the outsourced guarding tasks, and the status that its last search asked for. */
    dundianListType?: string
    dundianStatus?: DictItem
  }
}
const tabs = [
  { code: '1', label: '我的待办' },
  { code: '3', label: '蹲守列表' },
  { code: '4', label: '附近蹲守点' },
]
/** The only tab whose tasks wait for the user. */
const isToDo = (tab: string) => tab === '1'
/** The period that a tab proposes. */
function usualDates(tab: string) {
  const today = getNowDate()
  return isToDo(tab)
    ? { startDateStr: '', endDateStr: '' }
    : { startDateStr: `${today.slice(0, 4)}-01-01`, endDateStr: today }
}

/** The guarding tasks of subcontractors, each somewhere in its workflow. */
export function yjDsTaskListCtrl() {
  /** The tab whose status and period stand in the filter. */
  let entered = ''
  let near: Position | undefined
  /** The period that the user has chosen: it goes with him from tab to tab, one that a tab proposes does not. */
  let dates: ReturnType<typeof usualDates> | undefined
  const tasksPage = serverSized<GuardedPoint>()
  /** What the first page was asked for with: a mere reset of the filter changes nothing for the further ones. */
  let conditions: Params = {}
  const { filter, loadMenu } = pointFilter(() => ({ statuss: isToDo(entered) ? '0,1,2' : '0,1,2,3' }))
  filter.onSearch(() => {
    const { startDateStr, endDateStr, status: value, statusLabel: label } = filter.form
    const usual = usualDates(entered)
    const chosen = startDateStr !== usual.startDateStr || endDateStr !== usual.endDateStr
    dates = chosen ? { startDateStr, endDateStr } : undefined
    if (!isToDo(entered)) context.dundianStatus = { value, label }
  })
  /** Each tab begins with a status of its own; the lists also with a period. */
  function enter(tab: string) {
    const remembered = entered ? undefined : context.dundianStatus
    entered = tab
    loadMenu()
    context.dundianStatus = isToDo(tab) ? undefined : (remembered ?? { value: '2', label: '' })
    const { value = '', label = '' } = context.dundianStatus ?? {}
    filter.set({ ...(dates ?? usualDates(tab)), status: value, statusLabel: label })
  }

  return listScreen<GuardedPoint>({
    title: '外委蹲守任务',
    tabs: { items: tabs, kept: 'dundianListType' },
    filter,
    async pages({ pageNo, tab }) {
      if (tab !== entered) enter(tab)
      if (pageNo === 1) conditions = filter.params()
      near ??= await getPosition()
      const nearby = tab === '4' && { dundianFlag: 2, longitudeForUser: near.lontitude, latitudeForUser: near.latitude }
      return tasksPage(pageNo, {
        method: 'get',
        url: '/fenraDundian/dundianList',
        params: { ...me(), dundianListType: tab, ...conditions, ...nearby },
        timeout,
        success: '1',
      })
    },
    renewsOnReturn: true,
    row: pointRow,
    open: ({ id }, tab) =>
      goto('yjDsTaskDetail', { item_yjDsTaskDetail: { id, readOnlyFlag: isToDo(tab) ? '' : '1' } }),
    actions: (point, tab) => [
      { label: '导航', run: () => travelToPoint(point) },
      isToDo(tab) && {
        label: '办理',
        look: 'main',
        run: () => goto('yjDsTaskDetail', { item_yjDsTaskDetail: { id: point.id, readOnlyFlag: '' } }),
      },
    ],
  })
}

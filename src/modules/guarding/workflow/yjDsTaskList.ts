import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import type { DictItem } from '@/core/dicts'
import type { Params } from '@/core/http'
import { getPosition, type Position } from '@/core/position'
import { onNewDay } from '@/core/renewal'
import { goto } from '@/core/screens'
import { listScreen, serverSized } from '@/kit/list'
import { beginsOn } from '../recentWork'
import { type GuardedPoint, me, pointFilter, pointRow, timeout, travelToPoint } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The status that the last search of the outsourced guarding tasks asked for. */
    dundianStatus?: DictItem
  }
}
const tabs = [
  { code: '1', label: '我的待办' },
  { code: '3', label: '蹲守列表' },
  { code: '4', label: '附近蹲守点' },
]
const isToDo = (tab: string) => tab === '1'
const isNearby = (tab: string) => tab === '4'
/** "蹲守中", the status with which all tabs but the to-do list begin. The filter knows the label by the code. */
const beingGuarded = { value: '2', label: '' }
/** The period with which a tab begins: all tasks that wait for the user, or those of this year. */
function usualPeriod(tab: string) {
  const today = getNowDate()
  return isToDo(tab) ? { startDateStr: '', endDateStr: '' } : { startDateStr: beginsOn(today), endDateStr: today }
}

/** The guarding tasks of subcontractors, each somewhere in its workflow. */
export function yjDsTaskListCtrl() {
  /** The tab for which the filter has been filled. */
  let filledFor = ''
  let userPosition: Position | undefined
  /** The period that the user has chosen himself. It stays when he goes to another tab. */
  let chosenPeriod: ReturnType<typeof usualPeriod> | undefined
  const tasksPage = serverSized<GuardedPoint>()
  /**
   * The conditions of the first page. Further pages use them too, even if the user has reset the filter since. `pages`
   * ignores the conditions that it is given, because they are read before `fillFilter`.
   */
  let conditions: Params = {}
  const { filter, loadMenu } = pointFilter(() => ({ statuss: isToDo(filledFor) ? '0,1,2' : '0,1,2,3' }))
  filter.onSearch(() => {
    const { startDateStr, endDateStr, status: value, statusLabel: label } = filter.form
    const usual = usualPeriod(filledFor)
    const isChosen = startDateStr !== usual.startDateStr || endDateStr !== usual.endDateStr
    chosenPeriod = isChosen ? { startDateStr, endDateStr } : undefined
    if (!isToDo(filledFor)) context.dundianStatus = { value, label }
  })
  /** Fills the filter with what a tab begins with. */
  function fillFilter(tab: string) {
    // only the tab on which the list opens takes over the status of the last visit
    const lastStatus = filledFor ? undefined : context.dundianStatus
    filledFor = tab
    loadMenu()
    context.dundianStatus = isToDo(tab) ? undefined : (lastStatus ?? beingGuarded)
    const { value = '', label = '' } = context.dundianStatus ?? {}
    filter.set({ ...(chosenPeriod ?? usualPeriod(tab)), status: value, statusLabel: label })
  }
  // set up before the list, so that it runs first: the list then renews itself for the period that ends on the new day
  onNewDay(() => {
    if (filledFor && !chosenPeriod) filter.set(usualPeriod(filledFor))
  })

  return listScreen<GuardedPoint>({
    title: '外委蹲守任务',
    tabs: { items: tabs, kept: 'dundianListType' },
    filter,
    async pages({ pageNo, tab }) {
      if (tab !== filledFor) fillFilter(tab)
      if (pageNo === 1) conditions = filter.params()
      userPosition ??= await getPosition({ approximate: true })
      const nearby = isNearby(tab) && {
        dundianFlag: 2,
        longitudeForUser: userPosition.lontitude,
        latitudeForUser: userPosition.latitude,
      }
      return tasksPage(pageNo, {
        method: 'get',
        url: '/fenraDundian/dundianList',
        params: { ...me(), dundianListType: tab, ...conditions, ...nearby },
        timeout,
        success: '1',
      })
    },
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

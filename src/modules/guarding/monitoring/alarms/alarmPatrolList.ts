import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { goto, gotoDetail } from '@/core/screens'
import { levelColor, levelGrade } from '@/domain/alarms/orderLevel'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { since } from '@/kit/dates/pickDate'
import { periodFilter } from '@/kit/filter/periodFilter'
import { listScreen } from '@/kit/list'
import { beginsOn, newYear } from '../../recentWork'
import { type AlarmOrder, confirmWubao, getStatusNum, goWubao, isRejected, orderPage, orderStatus } from './requests'

/** A count always has a period: this one leaves no order out. */
const allDays = () => ({ firstDateStr: since(2016).min, endDateStr: getNowDate() })

export const orderTitle = (order: AlarmOrder) => nameOfTower(order) || '告警工单'

/** The alarms of the towers' devices, with a tab for each status. */
export function alarmPatrolListCtrl() {
  /** The tab that was loaded last. Where only the tab has changed, the orders are not counted again. */
  let lastTab = ''
  const filter = periodFilter([], {
    from: newYear,
    // a rejected disposal stands among the orders that have ended
    opens: beginsOn,
    resetSearches: true,
  })
  function open(order: AlarmOrder, tab: string) {
    // the details screen reads the status of the order there
    context.alarmPatrolType = tab
    gotoDetail('alarmPatrolDetail', order)
  }
  return listScreen<AlarmOrder>({
    title: '告警巡视',
    tabs: {
      items: [
        { code: orderStatus.reported, label: '待处置', due: true },
        { code: orderStatus.disposing, label: '处置中' },
        { code: orderStatus.ended, label: '处置结束' },
      ],
      kept: 'alarmPatrolType',
      showsZero: true,
      async counts(_, tab) {
        const isTabChange = !!lastTab && lastTab !== tab
        lastTab = tab
        if (isTabChange) return undefined
        // as in the lists, the chosen period only narrows the orders that have ended
        const [all, ofPeriod] = await Promise.all([getStatusNum(allDays()), getStatusNum(filter.params())])
        return { ...all, [orderStatus.ended]: ofPeriod[orderStatus.ended] }
      },
    },
    filter,
    // the filter is a period, and an order that is not done yet is listed however old it is
    filtered: tab => tab === orderStatus.ended,
    empty: '暂无告警工单',
    pages: ({ pageNo, tab, conditions }) => orderPage(pageNo, tab, conditions),
    row: order => ({
      title: orderTitle(order),
      grade: levelGrade(order.orderLevel),
      edge: levelColor(order.orderLevel),
      right: isRejected(order) ? '审核未通过' : spokenTime(order.alarmTimeStr),
      tone: isRejected(order) ? 'bad' : undefined,
      lines: [
        order.alarmContent,
        order.changjiaName && `厂家：${order.changjiaName}`,
        isRejected(order) && spokenTime(order.alarmTimeStr),
      ],
    }),
    open,
    actions: (order, tab) => [
      tab === orderStatus.reported && {
        label: '误报',
        confirm: confirmWubao,
        run: () => goWubao(order),
        after: 'reload',
      },
      (tab === orderStatus.reported || isRejected(order)) && {
        label: '处置',
        look: 'main',
        // why a disposal was rejected stands in the details, which lead on to the form
        run: () => (tab === orderStatus.reported ? goto('alarmPatrol', { item: order }) : open(order, tab)),
      },
    ],
  })
}

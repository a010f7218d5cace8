import { goHome, goto } from '@/core/screens'
import { spokenDays } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { editions, type OfEdition, onCloud, type Order, statusNames } from './order'
import { orderRequests } from './requests'

/** The orders by their status. The chosen tab is kept in `jhStatus`, which the lists of flight plans use too. */
export function gzrwdlistCtrl(params: OfEdition) {
  const { add, detail } = editions[params.edition]
  // `jhStatus` holds the place of a tab: the first four keep theirs
  const statuses = ['01', '03', '04', '05', ...(onCloud(params) ? ['06'] : []), '02']
  return listScreen<Order>({
    title: '工作任务单',
    tabs: { kept: 'jhStatus', items: statuses.map((status, at) => ({ code: String(at), label: statusNames[status] })) },
    pages: ({ tab, pageNo }) => orderRequests(params).list(statuses[Number(tab)], pageNo),
    row: order => ({
      title: order.lineName || '工作任务单',
      right: statusNames[order.status ?? ''],
      lines: [
        order.workContent,
        [order.ticketTeamName, order.workLeaderName].join(' ').trim(),
        spokenDays(order.planStartDate, order.planEndDate),
      ],
    }),
    open: ({ id, status }) => goto(detail, { id, status: String(status) }),
    buttons: () => [{ label: '新建任务单', look: 'main', run: () => goto(add) }],
    back: goHome,
  })
}

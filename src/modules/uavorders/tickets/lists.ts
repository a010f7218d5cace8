import { toast } from '@/core/feedback'
import { goto } from '@/core/screens'
import { spokenDays } from '@/kit/dates/format'
import { counted, listScreen, type ListScreen, type RowLook, serverPage } from '@/kit/list'
import type { AssumedTicketMembers } from './assumed'
import { kinds, type WorkType } from './kinds'
import { type TicketRow, waitingForMe } from './requests'

const period = ({ planStartDate, planEndDate }: AssumedTicketMembers) =>
  [planStartDate, planEndDate].filter(Boolean).join(' 至 ')
export const ticketFacts = (ticket: AssumedTicketMembers) =>
  [
    ['编号', ticket.ticketCode ?? ticket.jobCode],
    ['线路', ticket.lineName],
    ['工作内容', ticket.workContent],
    ['工作负责人', ticket.workLeaderName],
    ['计划时间', period(ticket)],
  ] as const

function look(row: TicketRow, type?: WorkType): RowLook {
  const kind = type && kinds[type]
  const step = kind?.nodes[row.actTaskDefKey ?? '']?.name
  const paper = [kind?.name, row.ticketCode ?? row.jobCode].join(' ').trim()
  const work = row.workContent ?? row.lineName
  return {
    title: work || paper,
    right: step && `待${step}`,
    tone: 'warn',
    lines: [
      work && paper,
      row.workLeaderName && `负责人：${row.workLeaderName}`,
      spokenDays(row.planStartDate, row.planEndDate),
    ],
  }
}
/** What the three lists share; `typeOf` tells which kind of ticket a row is. */
const ticketRows = (typeOf: (row: TicketRow) => WorkType | undefined) => ({
  row: (row: TicketRow) => look(row, typeOf(row)),
  open(row: TicketRow) {
    const type = typeOf(row)
    if (type) goto(kinds[type].state, { item: row })
  },
})
const requestTo = (url: string) => ({ method: 'post', url, params: waitingForMe(), success: '0' }) as const

export const allWorkTicketListCtrl = () =>
  listScreen<TicketRow>({
    title: '待我审核',
    pages: ({ pageNo }) => serverPage(pageNo, { ...requestTo('/uav/findAllWorkList'), paging: counted(6) }),
    ...ticketRows(row => ([1, 2, 3] as const).find(type => type === Number(row.workType))),
  })

/**
 * A list that comes in one piece. If the server refuses a pull, the rows stay. If it refuses when the user comes back
 * from a ticket, they go: that ticket may have been the last one.
 */
function wholeList(title: string, url: string, typeOf: (row: TicketRow) => WorkType) {
  let isPull = false
  const screen: ListScreen<TicketRow> = listScreen({
    title,
    async pages() {
      const keepsRows = isPull
      isPull = false
      const page = await serverPage<TicketRow>(1, requestTo(url))
      if (!('refused' in page) || !keepsRows || !screen.rows.length) return page
      toast(page.refused || '暂无记录')
      return screen.rows
    },
    pulled: () => (isPull = true),
    ...ticketRows(typeOf),
  })
  return screen
}
/** The user's work tickets (1) and work orders (2). */
export const ticketListCtrl = () => wholeList('待我审核', kinds[1].list, row => (Number(row.workType) === 2 ? 2 : 1))
export const jobTicketListCtrl = () => wholeList('任务单列表', kinds[3].list, () => 3)

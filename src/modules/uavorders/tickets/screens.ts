import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const lists = () => import('./lists')
const detail = () => import('./ticketDetail.vue')
export const screens = {
  allWorkTicketList: listState(lists, 'allWorkTicketListCtrl'),
  ticketList: listState(lists, 'ticketListCtrl'),
  jobTicketList: listState(lists, 'jobTicketListCtrl'),
  ticketDetail: screen(detail, { workType: 1 }),
  workOrderDetail: screen(detail, { workType: 2 }),
  jobTicketDetail: screen(detail, { workType: 3 }),
  ticketSign: screen(() => import('@/kit/signature/SignScreen.vue'), { title: '签名' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

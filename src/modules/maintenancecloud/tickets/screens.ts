import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const auditState = statesOf(() => import('./AuditPage.vue'))
const lists = () => import('./lists')
const tickets = () => import('./ticketKinds')

export const screens = {
  wospLists: listState(lists, 'wospListsCtrl', { title: '检修工作票' }),
  ticketChangeList: listState(lists, 'wospListsCtrl', { title: '变更记录' }),
  gzpqf: auditState(tickets, 'GzpqfCtrl'),
  gzpsh: auditState(tickets, 'ticketAuditCtrl', { jxType: '1' }),
  twoTicketSh: auditState(tickets, 'ticketAuditCtrl', { jxType: '3' }),
  threeTicketSh: auditState(tickets, 'ticketAuditCtrl', { jxType: '2' }),
  groupTaskList: listState(lists, 'JxGroupTaskListCtrl'),
  groupTaskSh: auditState(() => import('./sheetKind'), 'jxGroupTaskShCtrl'),
  gzpSignUser: screen(() => import('@/kit/signature/SignScreen.vue'), { turned: true, empty: '请先签名!' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

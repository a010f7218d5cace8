import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const papers = () => import('./tickets/lists')
const auditState = statesOf(() => import('./tickets/AuditPage.vue'))
const tickets = () => import('./tickets/ticketKinds')
const cards = () => import('./cards/lists')
const cardState = statesOf(() => import('./cards/CardPage.vue'))
const training = () => import('./cards/training')
const safety = () => import('./cards/safety')
const pad = () => import('@/kit/signature/SignScreen.vue')
const turned = { turned: true, empty: '请先签名!' } as const

export const screens = {
  // work tickets and the sheets of their groups
  wospLists: listState(papers, 'wospListsCtrl', { title: '检修工作票' }),
  ticketChangeList: listState(papers, 'wospListsCtrl', { title: '变更记录' }),
  gzpqf: auditState(tickets, 'gzpqfCtrl'),
  gzpsh: auditState(tickets, 'ticketAuditCtrl', { jxType: '1' }),
  twoTicketSh: auditState(tickets, 'ticketAuditCtrl', { jxType: '3' }),
  threeTicketSh: auditState(tickets, 'ticketAuditCtrl', { jxType: '2' }),
  groupTaskList: listState(papers, 'jxGroupTaskListCtrl'),
  groupTaskSh: auditState(() => import('./tickets/sheetKind'), 'jxGroupTaskShCtrl'),
  gzpSignUser: screen(pad, turned),

  // who has to be on site was there
  dgDwJdkList: listState(() => import('./supervision/dgDwJdkList'), 'dgDwJdkListCtrl'),
  dgDwAddRecord: screen(() => import('./supervision/dgDwAddRecord.vue')),
  dgDwShenHeDetail: screen(() => import('./supervision/dgDwShenHeDetail.vue')),
  dgDwSignUser: screen(pad, turned),

  // the record of each day's work
  jxRecordTask: listState(() => import('./records/jxRecordTask'), 'jxRecordTaskCtrl'),
  jxRecordStart: screen(() => import('./records/jxRecordStart.vue')),
  jxRecordDetail: screen(() => import('./records/jxRecordDetail.vue')),
  jxRecordPictures: screen(() => import('./records/jxRecordPictures.vue')),
  jxRecorders: screen(() => import('./records/jxRecorders.vue')),

  // training on site, and safe work
  trainingList: listState(cards, 'trainingListCtrl'),
  trainingForm: cardState(training, 'trainingFormCtrl'),
  trainingDetail: cardState(training, 'trainingDetailCtrl'),
  workSafetyList: listState(cards, 'workSafetyListCtrl'),
  workSafetyForm: cardState(safety, 'workSafetyFormCtrl'),
  workSafetyMoreForm: cardState(safety, 'workSafetyMoreFormCtrl'),
  workSafetyDetail: cardState(safety, 'workSafetyDetailCtrl'),
  workSafetyMoreDetail: cardState(safety, 'workSafetyMoreDetailCtrl'),
  jxCardSignUser: screen(pad, turned),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const hub = () => import('./hub/hub.vue')
const audit = <const Kind extends string>(kind: Kind) => screen(() => import('./audits/audit.vue'), { kind })
const documents = () => import('./documents/lists')
const orders = () => import('./orders/gzrwdlist')
const orderForm = () => import('./orders/gzrwdAdd.vue')
const orderDetail = () => import('./orders/gzrwdDetail.vue')
const orderEnd = () => import('./orders/gzrwdzj.vue')
const tickets = () => import('./tickets/lists')
const ticket = () => import('./tickets/ticketDetail.vue')
const sheets = () => import('./sheets/lists')
const [city, province] = [{ edition: 'city' }, { edition: 'province' }] as const

export const screens = {
  // what waits for the user, and each kind of paper that he decides on
  dshwjlistDangerRecord: screen(hub, city),
  uavPlanReviewList: audit('cityAirspace'),
  uavPlanWorkTicketReviewList: audit('cityOrder'),
  mouthPlanReviewList: audit('cityMonth'),
  changeMouthPlanReviewList: audit('cityChange'),
  backLog: screen(hub, province),
  newYearDetail: audit('year'),
  newMonthDetail: audit('month'),
  newWeekDetail: audit('week'),
  newWorkTaskDetail: audit('order'),
  newDayDetail: audit('airspace'),
  newYearPlanChangeDetail: audit('yearChange'),
  newMonthPlanChangeDetail: audit('monthChange'),
  newWorkTaskChangeDetail: audit('orderChange'),

  // the documents of new lines. A menu passes no parameters: each kind of document has a state
  wjcyxjxl1: listState(documents, 'wjcyxjxlCtrl', { type: '1' }),
  wjcyxjxl2: listState(documents, 'wjcyxjxlCtrl', { type: '2' }),
  wjlist: listState(documents, 'wjlistCtrl'),
  wjsh: screen(() => import('./documents/wjsh.vue')),

  // orders for drone work
  gzrwdlistDangerRecord: listState(orders, 'gzrwdlistCtrl', city),
  gzrwdAdd: screen(orderForm, city),
  gzrwdDetail: screen(orderDetail, city),
  gzrwdzj: screen(orderEnd, city),
  provinceGzrwdlistDangerRecord: listState(orders, 'gzrwdlistCtrl', province),
  provinceGzrwdAdd: screen(orderForm, province),
  provinceGzrwdDetail: screen(orderDetail, province),
  provinceGzrwdzj: screen(orderEnd, province),
  provinceChangeWorkTask: screen(() => import('./orders/provinceChangeWorkTask.vue')),

  // tickets, which several people sign one after the other
  allWorkTicketList: listState(tickets, 'allWorkTicketListCtrl'),
  ticketList: listState(tickets, 'ticketListCtrl'),
  jobTicketList: listState(tickets, 'jobTicketListCtrl'),
  ticketDetail: screen(ticket, { workType: 1 }),
  workOrderDetail: screen(ticket, { workType: 2 }),
  jobTicketDetail: screen(ticket, { workType: 3 }),
  ticketSign: screen(() => import('@/kit/signature/SignScreen.vue'), { title: '签名' }),

  // the record sheets of flights
  recordSheetList: listState(sheets, 'recordSheetListCtrl'),
  recordSheetForm: screen(() => import('./sheets/recordSheetForm.vue')),
  uavDailyList: listState(sheets, 'dailyPlanCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

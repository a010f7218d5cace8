import { isProvincial } from '@/core/context'
import { notice } from '@/core/feedback'
import { stepsAt } from '@/kit/paper/paperSteps'
import type { Fact } from '@/kit/record/Facts.vue'
import type { AssumedOrderMembers } from '../assumed'

/** What the form asks for. Several people or models are their ids, or their names, joined by commas. */
export interface OrderForm {
  ticketStation: string
  ticketStationName: string
  planStartDate: string
  planEndDate: string
  workLeader: string
  workLeaderName: string
  ticketTeam: string
  ticketTeamName: string
  /** The nature of the work. */
  location: string
  locationName: string
  ticketMembers: string
  ticketMembersName: string
  model: string
  modelName: string
  lineId: string
  lineName: string
  workContent: string
  fxxjAqcs: string
  securityPolicy: string
  otherSecurity: string
}
/** The order that authorises one piece of drone work. */
export interface Order extends Partial<OrderForm>, AssumedOrderMembers {
  id: string
  status?: string | number
  ticketMembersNum?: string | number
  /** "1" until a provincial order has been changed, which is allowed only once. */
  changeFlag?: string | number
  monthPlanId?: string
  actualStartTime?: string
  actualEndTime?: string
  systemState?: string
  /** The signature under its end. */
  picPath?: string
}

export interface OfEdition {
  edition: 'city' | 'province'
}
export const editions = {
  city: { list: 'gzrwdlistDangerRecord', add: 'gzrwdAdd', detail: 'gzrwdDetail', end: 'gzrwdzj' },
  province: {
    list: 'provinceGzrwdlistDangerRecord',
    add: 'provinceGzrwdAdd',
    detail: 'provinceGzrwdDetail',
    end: 'provinceGzrwdzj',
  },
} as const
/** The city's screens never ask the cloud, and the province's only on a provincial deployment. */
export const onCloud = ({ edition }: OfEdition) => edition === 'province' && isProvincial()

export const statusNames: Record<string, string> = {
  '01': '待审核',
  '02': '未通过',
  '03': '待许可',
  '04': '待终结',
  '05': '已终结',
  '06': '变更中',
}
/** Whether the order was returned, or has ended: then it can no longer be changed. */
export const isOver = ({ status }: Pick<Order, 'status'>) => ['02', '05'].includes(String(status))
const stepOf: Record<string, number> = { '01': 1, '02': 0, '03': 2, '04': 3, '05': 4, '06': 3 }
// whoever permits an order can return it too, after its review
const notes: Record<string, string> = { '02': '已退回', '06': '变更中，等待审核' }
/** What `PaperSteps.vue` takes; `mine`: the next step is the user's own. */
export function orderProgress(order: Partial<Order>, mine: boolean) {
  const status = String(order.status)
  const steps = [
    { name: '提交', who: order.createName },
    { name: '审核', who: order.reviewUserName },
    { name: '许可', who: order.permitUserName },
    { name: '终结', who: order.workLeaderName },
  ]
  // where the status is unknown, no step is marked
  const step = stepOf[status] ?? -1
  return { steps: stepsAt(steps, step, mine), note: notes[status] }
}

export const planned = ({ planStartDate, planEndDate }: Partial<Order>) =>
  [planStartDate, planEndDate].filter(Boolean).join(' 至 ')
export const basicFacts = (order: Partial<Order>): Fact[] => [
  ['运维单位', order.ticketStationName],
  ['计划时间', planned(order)],
  ['工作负责人', order.workLeaderName],
  ['工作班组', order.ticketTeamName],
  ['作业性质', order.locationName],
  ['工作范围', order.lineName],
]
export const crewFacts = (order: Partial<Order>): Fact[] => [
  ['工作班成员', order.ticketMembersName],
  ['人数', order.ticketMembersNum],
  ['无人机型号', order.modelName],
]
export const orderTexts = [
  ['workContent', '工作任务'],
  ['fxxjAqcs', '安全措施'],
  ['securityPolicy', '安全策略'],
  ['otherSecurity', '其他安全'],
] as const

/** The short notice that all screens of an order use. */
export const say = (text: string) => void notice(text, 1100)

import { context } from '@/core/context'
import { alert, confirm, loading } from '@/core/feedback'
import { type Answer, http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { allPages, sendAndTell, serverPage, whileFull } from '@/kit/list'
import type { AssumedAlarmMembers, AssumedApprovalMembers, AssumedDisposalMembers } from '../assumed'

/** An alarm that a monitoring device has raised at a tower, and that somebody has to see to. */
export interface AlarmOrder extends AssumedAlarmMembers {
  id: string
  deviceId?: string
  /** Who made the device. */
  changjiaName?: string
  alarmPicPath?: string
  towerId?: string
  towerNo?: string
  lineName?: string
  orderLevel?: string | number
}
/** What was done about an order. */
export interface Disposal extends AssumedDisposalMembers {
  disposalTimeStr?: string
  disposalPersonnelName?: string
  disposalDescription?: string
}
export interface Approval extends AssumedApprovalMembers {
  /** "2" has rejected the disposal. */
  result?: string | number
}
export interface OrderDetail extends Disposal {
  result?: string | number
  approvalRecordsList?: Approval[]
  disposalList?: Disposal[]
}

/** Where an order stands; the server moves it on. */
export const orderStatus = { reported: '0', disposing: '1', ended: '2' } as const

declare module '@/core/context' {
  interface Context {
    /** The tab of the list of orders: the status of the order that was opened from it. */
    alarmPatrolType?: string
  }
}

/** Reads the `t` of an answer. Any status but "0" means success here; in the answer to a save, "0" itself does. */
const read = <T>(answer: Answer<T | undefined>) => (ok(answer, '0') ? undefined : (answer.t ?? undefined))

/** The request for an order with its disposals. */
export const detailOf = ({ id, towerId }: AlarmOrder) =>
  ({
    method: 'get',
    url: '/gdglAlarmPatrol/getAlarmPatrolDetail',
    params: { userId: context.user.id, towerId, id },
  }) as const
export const orderDetail = async (order: AlarmOrder) => read(await http<OrderDetail | undefined>(detailOf(order)))
/** The latest disposal at the order's tower, also of another order. */
export async function latestDisposal({ towerId }: AlarmOrder) {
  const params = { userId: context.user.id, towerId }
  return read(await http<Disposal | undefined>({ method: 'get', url: '/gdglAlarmPatrol/getLatestAlarm', params }))
}
/** All disposals at the order's tower; nothing when there are none. */
export async function towerDisposals({ towerId }: AlarmOrder) {
  const answer = await http<Disposal[]>({
    method: 'get',
    url: '/gdglAlarmPatrol/getTowerDisposals',
    params: { towerId },
  })
  return ok(answer, '1') ? asList(answer.t) : undefined
}
/** How many orders of each status a period has. */
export async function getStatusNum(period: Params) {
  const params = { xunshiUser: context.user.id, ...period }
  const request = { method: 'get', url: '/gdglAlarmPatrol/getOrderStatusNum', params } as const
  const rows = read(await http<{ orderStatus: string; orderStatusNums: string | number }[] | undefined>(request))
  const none = Object.fromEntries(Object.values(orderStatus).map(status => [status, 0]))
  return { ...none, ...Object.fromEntries(asList(rows).map(row => [row.orderStatus, row.orderStatusNums])) }
}

/** Whether the disposal of an order was rejected: somebody has to dispose it again. */
export const isRejected = ({ result }: { result?: string | number }) => String(result) === '2'
/**
 * The colleague who has disposed an order since the user looked at it; `seen` are the disposals that he knows of.
 * Another disposal, or the report of a false alarm, would put his aside.
 */
export async function disposedBy(order: AlarmOrder, seen: readonly Disposal[] = []) {
  const ofColleagues = (disposals?: readonly Disposal[]) =>
    asList(disposals).filter(({ disposalPersonnelName: name }) => name !== context.user.empName)
  const detail = await orderDetail(order)
  const disposals = ofColleagues(detail?.disposalList)
  if (!detail || isRejected(detail) || disposals.length <= ofColleagues(seen).length) return undefined
  return disposals[0].disposalPersonnelName ?? '他人'
}
/** A page of the orders that stand there. */
export const orderPage = (pageNo: number, status: string, conditions: Params) =>
  serverPage<AlarmOrder>(pageNo, {
    method: 'get',
    url: '/gdglAlarmPatrol/getAlarmPatrolList',
    params: { xunshiUser: context.user.id, orderStatus: status, ...conditions },
    success: null,
    paging: whileFull(10),
  })
/**
 * Whether an order has ended. A colleague's report of a false alarm leaves no disposal: it shows only among the ended orders,
 * which are listed for the day of the alarm.
 */
export async function hasEnded({ id, alarmTimeStr }: AlarmOrder) {
  const day = alarmTimeStr?.slice(0, 10)
  if (!day) return false
  const isIt = (order: AlarmOrder) => order.id === id
  const ofDay = (pageNo: number) => orderPage(pageNo, orderStatus.ended, { firstDateStr: day, endDateStr: day })
  return !!(await allPages(ofDay, isIt, 5)).rows?.some(isIt)
}
export const tellDisposed = (name: string) => alert('告警巡视', `该工单已由${name}处置`)

export const confirmWubao = () => confirm('告警巡视', '确定当前记录为误报吗?', { ok: '是', cancel: '否' })
/**
 * Reports an order as a false alarm. True when the list has changed: the server has taken the report, or a colleague has
 * disposed the order.
 */
export async function goWubao(order: AlarmOrder, seen?: readonly Disposal[]) {
  const { deviceId, id, changjiaName, alarmPicPath } = order
  const colleague = await loading(() => disposedBy(order, seen))
  if (colleague) return tellDisposed(colleague).then(() => true)
  return sendAndTell({
    method: 'post',
    url: '/gdglAlarmPatrol/alarmWubao',
    params: { deviceId, id, changjiaName, alarmPicPath },
    wait: '提交中...',
    success: '0',
    done: '提交成功!',
    refused: '服务异常!',
    tellBy: 'toast',
  })
}

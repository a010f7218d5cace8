import { account, context } from '@/core/context'
import { busy, confirm, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { gotoDetail } from '@/core/screens'
import type { RowOf } from '@/core/tables'
import { closedOnServer, faultOrders } from '@/domain/local/faults'
import { listScreen } from '@/kit/list/listScreen'
import { serverPage, whileFull } from '@/kit/list/serverPage'
import { shallowRef } from 'vue'
import { dropArrivedSearches } from './arrivedSearches'
import { orderLook } from './orderLook'
import { type FaultOrder, isSubmitted } from './records'
import { post } from './serverStore'

declare module '@/core/context' {
  interface Context {
    /** The tab of the fault orders that was shown last. */
    faultPatrolType?: string
  }
}
const [toPatrol, patrolled] = ['1', '2']
const isUnsigned = ({ patrolStatus = '' }: FaultOrder) => /[待未]签/.test(patrolStatus)

/** The lineman's fault orders: he signs for one, patrols it and closes it. */
export function faultPatrolListCtrl() {
  void dropArrivedSearches()
  async function goSign(id: string) {
    if (!(await confirm('提示', '确认签到吗？'))) return
    const sign = () => http({ method: 'post', url: '/faultPatrol/sign', params: { id } })
    const answer = await busy('签到中！', sign)
    const isSigned = ok(answer, '1')
    showToastTop(answer.flag || (isSigned ? '签到成功！' : '签到失败，请稍后再试！'))
    if (isSigned) await screen.show(toPatrol)
  }
  /** Closes an order that has been patrolled. */
  async function detailed(id: string) {
    if (!(await confirm('消单', '确认消单吗？', { ok: '确认' }))) return
    if (!ok(await busy('正在清单...', () => post('/faultPatrol/detailed', { id })), '1')) return
    showToastTop('清单成功!')
    await screen.show(patrolled)
  }

  /** The orders on the phone: the server does not know yet what has been found for them without signal. */
  const onPhone = shallowRef<RowOf<typeof faultOrders>[]>([])
  function doneOffline({ id }: FaultOrder) {
    const order = onPhone.value.find(one => one.id === id)
    if (!order?.start_time || order.patrol_status === closedOnServer) return
    return isSubmitted(order) ? '已离线巡视，待上传' : '离线巡视中'
  }

  const screen = listScreen<FaultOrder>({
    title: '故障巡视',
    tabs: {
      items: [
        { code: toPatrol, label: '待巡视' },
        { code: patrolled, label: '已巡视' },
      ],
      kept: 'faultPatrolType',
    },
    pages({ pageNo, tab }) {
      // the list does not wait for the phone's database: a download may keep that busy
      const stored = faultOrders.all({ account: account() })
      stored.then(rows => (onPhone.value = rows)).catch(() => {})
      return serverPage(pageNo, {
        method: 'get',
        url: '/faultPatrol/getPatrolList',
        params: { operator: context.user.id, appStatus: tab === toPatrol ? '0' : '3' },
        success: null,
        paging: whileFull(12),
      })
    },
    empty: '暂无故障巡视单',
    renewsOnReturn: true,
    row: order => ({ ...orderLook(order), lines: [doneOffline(order), ...orderLook(order).lines!] }),
    open: order => gotoDetail('faultPatrolDetail', order),
    actions: (order, tab) =>
      tab === toPatrol
        ? [
            { label: '签到', look: isUnsigned(order) ? 'main' : undefined, run: () => goSign(order.id) },
            {
              label: '巡视',
              look: isUnsigned(order) ? undefined : 'main',
              run: () => gotoDetail('faultPatrol', order),
            },
          ]
        : [{ label: '消单', look: 'main', run: () => detailed(order.id) }],
  })
  return screen
}

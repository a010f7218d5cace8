import { account, context } from '@/core/context'
import { busy, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { hasStored } from '@/core/refusals'
import { gotoDetail } from '@/core/screens'
import { closedOnServer, faultOrders, signOrder } from '@/domain/local/faults'
import { doneOffline, phoneRows } from '@/domain/local/phoneRows'
import { byId, saving } from '@/kit/saving'
import { allPages, changeRows, listScreen, rowsWith, serverPage, whileFull } from '@/kit/list'
import { isClosed, isUnsigned } from './assumed'
import { nowToTheMinute } from './faultPatrol'
import { orderLook } from './orderLook'
import { type FaultOrder, isSubmitted } from './records'

const [toPatrol, patrolled] = ['1', '2']

const ordersPage = (pageNo: number, tab: string) =>
  serverPage<FaultOrder>(pageNo, {
    method: 'get',
    url: '/faultPatrol/getPatrolList',
    params: { operator: context.user.id, appStatus: tab === toPatrol ? '0' : '3' },
    success: null,
    paging: whileFull(12),
  })

/** The lineman's fault orders: he signs for one, patrols it and closes it. */
export function faultPatrolListCtrl() {
  const sign = saving({
    wait: '签到中！',
    about: ({ id }: FaultOrder) => id,
    async send({ id }: FaultOrder) {
      const answer = await http({ method: 'post', url: '/faultPatrol/sign', params: { id } })
      if (hasStored(answer, '1')) return answer.flag || '签到成功！'
      showToastTop(answer.flag || '签到失败，请稍后再试！')
    },
    // what the server calls a signed order is not known for sure: its status has changed since
    lookUp: byId(
      async ({ id, patrolStatus }) => {
        const orders = rowsWith(await allPages(pageNo => ordersPage(pageNo, toPatrol)), { id })
        return changeRows(orders, rows => rows.filter(now => now.patrolStatus !== patrolStatus))
      },
      ({ id, patrolStatus }: FaultOrder) => ({ id, patrolStatus }),
    ),
    async settled(signed, { id }) {
      // he may search without signal: what he has found then goes up with this time. `true`: he has signed earlier
      if (signed !== true) await signOrder(id, nowToTheMinute()).catch(() => {})
      showToastTop(signed === true ? '签到成功！' : signed)
      await screen.list.renew()
    },
  })
  /** Closes an order that has been patrolled. */
  async function detailed(id: string) {
    const close = { method: 'post', url: '/faultPatrol/detailed', params: { id }, headers: { Accept: '*' } } as const
    if (!ok(await busy('正在清单...', () => http(close)), '1')) return
    showToastTop('清单成功!')
    await screen.show(patrolled)
  }

  const onPhone = phoneRows(() => faultOrders.all({ account: account() }))
  function look(order: FaultOrder) {
    const here = onPhone.rows.value.find(({ id }) => id === order.id)
    const isSearched = !!here?.start_time && here.patrol_status !== closedOnServer && !isClosed(order)
    return { ...orderLook(order), ...(isSearched && { right: doneOffline(isSubmitted(here)) }) }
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
      onPhone.renew()
      return ordersPage(pageNo, tab)
    },
    empty: '暂无故障巡视单',
    row: look,
    open: order => gotoDetail('faultPatrolDetail', order),
    actions: (order, tab) =>
      tab === toPatrol
        ? [
            {
              label: '签到',
              look: isUnsigned(order) ? 'main' : undefined,
              confirm: ['提示', '确认签到吗？'],
              run: () => sign(order),
            },
            {
              label: '巡视',
              look: isUnsigned(order) ? undefined : 'main',
              run: () => gotoDetail('faultPatrol', order),
            },
          ]
        : [
            !isClosed(order) && {
              label: '消单',
              look: 'main',
              confirm: ['消单', '确认消单吗？', { ok: '确认' }],
              run: () => detailed(order.id),
            },
          ],
  })
  return screen
}

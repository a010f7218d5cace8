import { reactive } from 'vue'
import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { loading, openPopup, showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { goto, returnTo } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import {
  type AlarmOrder,
  type Approval,
  type Disposal,
  confirmWubao,
  goWubao,
  isRejected,
  latestDisposal,
  orderDetail,
  orderStatus,
  towerDisposals,
} from './requests'

const tickerText = (last: Disposal | undefined) =>
  last
    ? `${last.disposalTimeStr ?? ''} ${last.disposalPersonnelName ?? ''}已处置,处置描述：${last.disposalDescription ?? ''}`
    : '暂未发现处置记录!'

/** One alarm order with what has been done about it. A new order comes with what was last done at its tower. */
export function alarmPatrolDetailCtrl(row: AlarmOrder) {
  // a copy: in `row`, which belongs to the list, the path stays as the server wrote it
  const order: AlarmOrder = { ...row, alarmPicPath: uriText(row.alarmPicPath) }
  const status = context.alarmPatrolType
  const history = reactive({
    ticker: '',
    /** The last disposal was rejected: the order is to be disposed again, and the disposals are not shown. */
    rejected: isRejected(row), // without signal its row alone says so
    approvals: [] as Approval[],
    disposals: [] as Disposal[],
  })
  const state = loadOnce(async () => {
    if (status === orderStatus.reported) {
      history.ticker = tickerText(await latestDisposal(order))
      return
    }
    const detail = await orderDetail(order)
    const rejected = !!detail && isRejected(detail)
    Object.assign(history, {
      ticker: tickerText(detail),
      rejected,
      approvals: asList(detail?.approvalRecordsList),
      disposals: rejected ? [] : asList(detail?.disposalList),
    })
  })
  return {
    order,
    state,
    history,
    /** Whether somebody still has to see to the order: also when it has ended, but its disposal was rejected. */
    open: () => status !== orderStatus.ended || history.rejected,
    async showDisposalDetail() {
      const disposals = await loading(() => towerDisposals(order))
      if (!disposals) return showToastTop('暂未发现处置记录')
      await openPopup(() => import('./DisposalSheet.vue'), { disposals })
    },
    goXunshi: () => goto('alarmPatrol', { item: row, seen: history.disposals, hadEnded: status === orderStatus.ended }),
    async goWubao() {
      if ((await confirmWubao()) && (await goWubao(order, history.disposals))) returnTo('alarmPatrolList')
    },
  }
}

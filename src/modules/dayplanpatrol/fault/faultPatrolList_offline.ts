import { ref } from 'vue'
import { goto, gotoDetail } from '@/core/screens'
import { closedOnServer, type OrderWithFault, ordersToPatrol, ordersToUpload, signOrder } from '@/domain/local/faults'
import { listScreen } from '@/kit/list'
import { nowToTheMinute } from './faultPatrol'
import { orderLook } from './orderLook'
import { asOrder, deleting } from './phoneStore'

const isClosed = (row: OrderWithFault) => row.patrol_status === closedOnServer

/** The downloaded fault orders that have not been submitted yet. */
export function offineFaultPatrolListCtrl() {
  const waiting = ref(0)
  return listScreen<OrderWithFault>({
    title: '离线故障巡视',
    async pages() {
      waiting.value = (await ordersToUpload()).length
      return ordersToPatrol()
    },
    empty: '暂无故障单，可联网后在离线数据中下载',
    row: row => ({
      ...orderLook(asOrder(row)),
      right: isClosed(row) ? closedOnServer : row.start_time ? '已保存' : row.sign_time && '已签到',
    }),
    open: row => gotoDetail('faultPatrolDetail_offline', asOrder(row)),
    actions: row => [
      !row.sign_time && {
        label: '签到',
        look: 'main',
        confirm: ['提示', '确认签到吗？'],
        // true: the list is loaded again
        run: () => signOrder(row.id, nowToTheMinute()).then(() => true),
        after: 'reload',
      },
      {
        label: '巡视',
        look: row.sign_time ? 'main' : undefined,
        run: () => gotoDetail('faultPatrol_offline', asOrder(row)),
      },
      isClosed(row) && deleting(row),
    ],
    buttons: () => [
      {
        label: waiting.value ? `待上传记录(${waiting.value})` : '待上传记录',
        look: waiting.value ? 'main' : undefined,
        run: () => goto('faultPatrolRecord_offline'),
      },
    ],
  })
}

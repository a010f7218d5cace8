import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { listOf } from '../common/service'
import type { OwnDevice, PurchaseOrder } from './assumed'

/** The purchases that wait to be received. */
export const purchaseMaterialCtrl = () =>
  listScreen<PurchaseOrder>({
    title: '收料管理',
    pages: () => listOf('getPurchaseList'),
    empty: '没有待收料的采购单',
    row: order => ({
      title: order.projectName || order.purchaseNo || '采购单',
      right: spokenTime(order.pDate),
      lines: [order.supplierName, order.projectName && order.purchaseNo],
    }),
    open: ({ id, projectName, purchaseNo }) => goto('purchaseDetail', { id, projectName, purchaseNo }),
  })

export const queryMaterialCtrl = () =>
  listScreen<OwnDevice>({
    title: '我的设备',
    pages: () => listOf('queryMaterial', { userId: context.user.id }),
    empty: '您名下还没有设备',
    row: device => ({
      title: device.modelName ?? device.materialName,
      right: device.typeName,
      lines: [device.serialNo && `序列号 ${device.serialNo}`, device.proFactory],
    }),
  })

import { context } from '@/core/context'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { listScreen, type ListScreen, rowsWith } from '@/kit/list'
import { kindOf } from '../common/assumed'
import { byKind } from '../common/byKind'
import { listOf, rowsOf } from '../common/service'
import { receiptStatus } from './assumed'

/** What the store has issued to the user. */
interface Listed {
  id: string
  ckNo?: string
  status?: string | number
  orderFlag?: string
  officeName?: string
  applyNo?: string
}
const isSigned = ({ status }: Listed) => String(status) === receiptStatus.signed
const kindNames = { device: '设备', consumable: '耗材' }

const open = (row: Listed) =>
  byKind(row, kind => {
    const signed = isSigned(row)
    if (kind === 'consumable') goto('qsHcCkDetail', { ckId: row.id, signed })
    else goto(signed ? 'ckOrderDet' : 'qsCkDetail', { ckId: row.id })
  })

const mine = () => ({ operatorId: context.user.id })
/** The order if it is signed. As only its receiver signs, this shows that a signature without an answer has arrived. */
export const signedOrder = async (id?: string) =>
  rowsWith(await rowsOf<Listed>('getCkOrder', mine()), { id, status: receiptStatus.signed })
/**
 * The order's id if the user has passed it on: it is no longer among his. One that is may have been passed on all the
 * same, as no service is known to take it off: the user is asked.
 */
export async function passedOn(id: string) {
  const isGone = rowsWith(await rowsOf<Listed>('getCkOrder', mine()), { id }).rows?.length === 0
  return isGone ? { rows: [id] } : { refused: '' }
}

export function signCircleCtrl() {
  /** The orders of both tabs, which one request brings. */
  let orders: Listed[] | undefined
  const load = () => listOf<Listed>('getCkOrder', mine())
  // an order may have been signed on the screen that was open meanwhile
  whenOutdated(() => (orders = undefined))
  const screen: ListScreen<Listed> = listScreen({
    title: '签收流转',
    tabs: {
      items: [
        { code: 'open', label: '待签收' },
        { code: 'signed', label: '已签收' },
      ],
    },
    async pages({ tab }) {
      orders ??= await load()
      return orders.filter(row => isSigned(row) === (tab === 'signed'))
    },
    // leads to the first tab, unless the user has tapped the other one meanwhile
    async pull() {
      const { tab } = screen
      orders = await load()
      await screen.show(screen.tab === tab ? 'open' : screen.tab)
    },
    row: row => ({
      title: row.ckNo,
      right: kindNames[kindOf(row)!],
      lines: [row.applyNo && `申请单号：${row.applyNo}`, row.officeName],
    }),
    open,
    actions: row => [
      !isSigned(row) && { label: '去签收', look: 'main', run: () => open(row) },
      isSigned(row) && kindOf(row) !== 'consumable' && { label: '流转', look: 'minor', run: () => open(row) },
    ],
  })
  return screen
}

import { asOrder, orderOf } from '../../../../demo/uavorders/orders'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { auditCtrl } from './audit'

/** The order as the list had it. */
const order = () => ({ ...asOrder(orderOf(client.world, false, 'order-1')!), status: '01' })
road('a flight order is reviewed', {
  as: 'sunhao',
  open: () => auditCtrl({ kind: 'cityOrder', item: order() }),
  fill: ({ form }) => void Object.assign(form, { choice: '02', auditOpinion: '重写' }),
  changes: ({ form }) => (form.choice = '01'),
  record: 'POST /mouthPlanReview/tjUavPlanWorkTicketReview',
  overtakes: world => Object.assign(orderOf(world, false, 'order-1')!, { status: '03' }),
})
road('a flight order of the province is reviewed', {
  as: 'liuyang',
  state: 'newYearDetail',
  open: () => auditCtrl({ kind: 'order', item: { planId: 'cloud-order-1' } }),
  fill: ({ form }) => Object.assign(form, { choice: '2', auditOpinion: '重写' }),
  changes: ({ form }) => (form.choice = '1'),
  record: 'POST /plantask/app/backLogNew/planWorkTaskAudit',
  overtakes: world => Object.assign(orderOf(world, true, 'cloud-order-1')!, { status: '03' }),
})

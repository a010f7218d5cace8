/*
 * Lets recipients look at the issue orders made out to them, sign for them and pass them on to a
 * colleague. An order moves between two statuses: signing takes it to "1", and passing it on takes
 * it back to "0" with a new recipient and no signature. Passing on therefore requires a signature
 * first, and the colleague has to sign in turn before the order can move again. Orders are shared
 * with the store-out code and changed in place, and the holder of the devices is kept in step with
 * the recipient.
 */
import { type Answers, no, yes } from '../answers'
import { personCode } from '../materials/stock'
import { addMenus } from '../menus'
import type { World } from '../world'
import { nameOf, requires, signed } from './papers'
import { requisitionOf } from './requisitions'
import { equipment } from './stock'
import { issuedRows, type StoreOutOrder, storeOutOrders } from './storeOut'

addMenus('装备申请', 1342, ['签收流转', 'signCircle'])
// what the keeper issues in an emergency goes out to himself, and he signs for it
addMenus('装备仓储', 1342, ['签收流转', 'signCircle'])

/**
 * Without an id, or with an unknown one, this gives undefined, which the callers' optional
 * chaining turns into a refusal.
 */
const orderOf = (world: World, id?: string) => storeOutOrders(world).find(order => order.id === id)
/**
 * The office is that of the present recipient, so it changes when the order is passed on. The
 * application number is missing if no requisition is found for the order.
 */
function orderRecord(world: World, { id, ckNo, orderFlag, status, recipient, requisitionId, ckDate }: StoreOutOrder) {
  const officeName = world.person(recipient)?.office.name
  return { id, ckNo, orderFlag, status, officeName, ckDate, applyNo: requisitionOf(world, requisitionId)?.applyNo }
}

export const answers: Answers = {
  'POST /uavMaterialApp/getCkOrder': ({ operatorId }, world) =>
    yes(
      storeOutOrders(world)
        .filter(order => order.recipient === operatorId)
        .map(order => orderRecord(world, order))
        .toReversed(),
    ),
  'POST /uavMaterialApp/getQsCkDeatil'({ id, status }, world, { origin }) {
    const order = orderOf(world, id)
    // The status must equal the one asked for, so an entry of an outdated list, signed in the
    // meantime, opens no detail.
    if (order?.orderFlag !== '1' || order.status !== status) return no('出库单不存在')
    const { ckNo, officeName } = orderRecord(world, order)
    return yes({
      id,
      ckNo,
      officeName,
      recipient: nameOf(world, order.recipient),
      modelList: issuedRows(world, order),
      signUrl: order.signUrl,
      currentUrl: `${origin}/static`,
    })
  },
  'POST /uavMaterialApp/getQsHcCkDetail'({ id }, world) {
    const order = orderOf(world, id)
    // Orders with flag "2" have a detail with other member names, and their status is not
    // compared.
    if (order?.orderFlag !== '2') return no('出库单不存在')
    const { ckNo, officeName: applyDept } = orderRecord(world, order)
    return yes({ id, ckNo, applyDept, applicant: nameOf(world, order.recipient), ckMDetList: issuedRows(world, order) })
  },
  'POST /uavMaterialApp/saveQsCk'(_asked, world, { json }) {
    const lacking = requires(json, ['recipient', 'id', 'signType', 'signUrl'])
    if (lacking) return lacking
    const order = orderOf(world, json.id)
    // A missing order fails here too: its recipient is undefined, while requires has made sure
    // that json.recipient is not. That is what makes order! hold below.
    if (order?.recipient !== json.recipient || order?.orderFlag !== json.signType) return no('出库单不存在')
    if (order!.status === '1') return no('该出库单已签收')
    Object.assign(order!, { status: '1', signUrl: signed(world, json.signUrl) })
    return yes()
  },

  'GET /uavMaterialApp/validateQrCode'({ resStr }, world) {
    // A person's code is not decoded; it is worked out for one person after another until it
    // equals the scanned text.
    const person = world.people.find(one => personCode(one.id) === resStr)
    return person ? yes({ empId: person.id }) : { status: '1' }
  },
  'GET /uavMaterialApp/getUserInfo'({ id }, world) {
    const name = nameOf(world, id)
    return name ? yes({ id, name }) : { status: '1' }
  },
  /** The order goes to the colleague with all its devices. */
  'POST /uavMaterialApp/saveMateridalLzYqs'(_asked, world, { json }) {
    const lacking = requires(json, ['id', 'recipient', 'modelList'])
    if (lacking) return lacking
    const order = orderOf(world, json.id)
    if (order?.status !== '1') return no('请先签收')
    if (order.recipient === json.recipient) return no('不能流转给本人')
    // whoever has the devices now signs for them himself
    Object.assign(order, { recipient: json.recipient, status: '0', signUrl: undefined })
    // Devices of the order that are back in store belong to nobody's hands, so they get no new
    // holder.
    for (const device of equipment(world).devices) {
      if (order.devices.includes(device.id) && device.state !== 'stored') device.holder = json.recipient
    }
    return yes()
  },
}

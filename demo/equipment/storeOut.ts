/*
 * Hands equipment out of store, for a granted requisition or in an emergency without one. The
 * client builds its rows scan by scan through place, then save or saveMaterialYjck sends them to
 * issue, which marks the devices as issued and adds an order. Consumables are checked and
 * subtracted in save before issue runs. A scan reserves nothing, so issue tests the state of the
 * devices again.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { firstSignature, matching, requires, stamp } from './papers'
import { requisitionOf, requisitionRecord, requisitions } from './requisitions'
import { deviceByCode, deviceRecord, equipment, modelOf } from './stock'

addMenus('装备仓储', 1340, ['设备出库', 'deviceOut'])

/** What has left the store in one go; a requisition becomes one when it is issued. */
export interface StoreOutOrder {
  id: string
  ckNo: string
  /**
   * "1" for devices, "2" for consumables, the same flag as on the requisition; issue fills the
   * list of consumables only for "2".
   */
  orderFlag: string
  /** Empty for an emergency. */
  requisitionId: string
  /** Who has it. */
  recipient: string
  devices: string[]
  consumables: { id: string; materialNum: number }[]
  /** "1" once its receiver has signed. */
  status: string
  signUrl?: string
  ckDate: string
}
const numberOf = (serial: number) => `CK2026${String(serial).padStart(4, '0')}`
export const storeOutOrders = part((): StoreOutOrder[] => {
  const ckDate = '2026-12-21 10:30:00'
  // Spread first in each order below, so the lists and fields given there replace the empty ones.
  const pilot = { recipient: 'u-chenfei', ckDate, consumables: [], devices: [] }
  return [
    {
      ...pilot,
      id: 'eo-1',
      ckNo: numberOf(1),
      orderFlag: '1',
      requisitionId: 'er-6',
      devices: ['ed-18'],
      status: '1',
      signUrl: firstSignature,
    },
    { ...pilot, id: 'eo-2', ckNo: numberOf(2), orderFlag: '1', requisitionId: 'er-7', devices: ['ed-19'], status: '0' },
    {
      ...pilot,
      id: 'eo-3',
      ckNo: numberOf(3),
      orderFlag: '2',
      requisitionId: 'er-8',
      consumables: [{ id: 'em-jy', materialNum: 4 }],
      status: '0',
    },
  ]
})

/**
 * One shape for both kinds of row: device rows gather their devices in materialList, consumable
 * rows carry a count in materialNum. The id is that of the model.
 */
interface Row {
  id: string
  materialName?: string
  modelName?: string
  approvalNum?: number | string
  materialNum?: number | string | null
  materialList?: { id: string; modelId?: string }[] | null
}
export function issuedRows(world: World, { devices, consumables }: StoreOutOrder): Row[] {
  const records = equipment(world)
    .devices.filter(({ id }) => devices.includes(id))
    .map(device => deviceRecord(world, device))
  // The set keeps one id per model in order of first appearance, so two devices of a model share a
  // row. Consumables already hold one entry per model and follow as they are.
  const models = [...new Set(records.map(record => record.modelId))]
  return [
    ...models.map(id => ({ ...modelOf(id)!, materialList: records.filter(record => record.modelId === id) })),
    ...consumables.map(consumable => ({ ...modelOf(consumable.id)!, ...consumable })),
  ]
}

/** The requisitions that have been granted, whoever applied. */
const granted: Handler = (asked, world) =>
  yes(
    requisitions(world)
      .filter(requisition => ['5', '7'].includes(requisition.status))
      .map(requisition => requisitionRecord(world, requisition))
      .filter(matching(asked))
      .toReversed(),
  )

/** A scanned device joins the row of its model; in an emergency the first of a model brings that row. */
const place =
  (urgent: boolean): Handler =>
  (_asked, world, { json }) => {
    const found = deviceByCode(world, json?.tdCode)
    // An unknown code gives undefined here and is refused along with devices that are out, in
    // repair or gone.
    if (found?.state !== 'stored') return no('设备不在库')
    const device = deviceRecord(world, found)
    const rows: Row[] = json.modelList ?? []
    if (urgent && !rows.some(one => one.id === device.modelId)) rows.push({ ...modelOf(device.modelId)! })
    const row = rows.find(one => one.id === device.modelId)
    // Reached only with a requisition, when the scanned model is not among its rows; in an
    // emergency the row was just added.
    if (!row) return { status: '2' }
    const placed = row.materialList ?? []
    if (placed.some(one => one.id === device.id)) return no('该设备已扫描')
    // With two approved and two already scanned, 2 >= 2 refuses the third. The approved number
    // takes precedence even when it is 0, and materialNum serves only where none is given.
    // Emergencies have no limit.
    if (!urgent && placed.length >= Number(row.approvalNum ?? row.materialNum)) return no('该型号已达到批准数量')
    row.materialList = [...placed, device]
    return yes(rows)
  }

function issue(world: World, order: Pick<StoreOutOrder, 'orderFlag' | 'requisitionId' | 'recipient'>, rows: Row[]) {
  const ids = rows.flatMap(row => row.materialList?.map(material => material.id) ?? [])
  const devices = equipment(world).devices.filter(device => ids.includes(device.id))
  // Another order may have taken a device since it was scanned. All are tested before the first is
  // changed, so a refusal issues none of them, and the message names each one that is gone.
  const gone = devices.filter(device => device.state !== 'stored')
  const names = gone.map(({ modelId, serialNo }) => `${modelOf(modelId)!.materialName} ${serialNo}`)
  if (gone.length) return no(`${names.join('、')}已不在库，出库失败`)
  // The empty areaId takes the device off its shelf, and holder makes it appear among the
  // recipient's devices.
  for (const device of devices) Object.assign(device, { state: 'issued', areaId: '', holder: order.recipient })
  const counted = rows.map(({ id, materialNum }) => ({ id, materialNum: Number(materialNum) }))
  const orders = storeOutOrders(world)
  // The number follows from the count of orders: after the first three comes CK20260004.
  // getYjckDetail works out the same number in advance, which holds as long as no other order is
  // saved in between.
  orders.push({
    ...order,
    id: world.newId(),
    ckNo: numberOf(orders.length + 1),
    devices: ids,
    consumables: order.orderFlag === '2' ? counted : [],
    status: '0',
    ckDate: stamp(),
  })
  return yes()
}
const save =
  (orderFlag: string): Handler =>
  (_asked, world, { json }) => {
    const lacking = requires(json, ['id', 'operators', 'companyId', 'modelList'])
    if (lacking) return lacking
    const one = requisitionOf(world, json.id)
    // The requisition must be of the kind this handler saves and still at "5". Since a successful
    // issue moves it to "7", sending the same form again is refused here.
    if (one?.orderFlag !== orderFlag || one.status !== '5') return no('该申请单未批准或已出库')
    const rows: Row[] = json.modelList
    if (orderFlag === '2') {
      // Every row is compared with the stock before the loop subtracts from any, so a shortage in
      // the last row leaves the first untouched.
      if (short(world, rows)) return { status: '-1' }
      const store = equipment(world).consumables
      for (const { id, materialNum } of rows) store.set(id, store.get(id)! - Number(materialNum))
    }
    const answer = issue(world, { orderFlag, requisitionId: one.id, recipient: one.operatorId }, rows)
    // Set only after success, so a requisition whose devices were gone stays open for another try.
    if (answer.status === '0') one.status = '7'
    return answer
  }
/**
 * Gives the first row that asks for more than there is, not just true, because checkHcNum answers
 * with its name. With 6 of em-dj in store a row asking for 7 is returned, one asking for 6 is not;
 * an unknown model counts as 0.
 */
const short = (world: World, rows: Row[]) =>
  rows.find(({ id, materialNum }) => Number(materialNum) > (equipment(world).consumables.get(id) ?? 0))

export const answers: Answers = {
  'POST /uavMaterialApp/getApplyCkOrder': granted,
  'POST /uavMaterialApp/getCkPage': granted,
  'POST /uavMaterialApp/getCkDetail'({ id }, world) {
    const one = requisitionOf(world, id)
    const order = storeOutOrders(world).find(each => each.requisitionId === id)
    if (!one || !order) return no('出库单不存在')
    const { applyNo, applyDept: deptName, applicant: applicantName } = requisitionRecord(world, one)
    return yes({ applyNo, deptName, applicantName, modelList: issuedRows(world, order) })
  },
  'POST /uavMaterialApp/getUavMaterialCk': place(false),
  'POST /uavMaterialApp/saveMaterialCk': save('1'),
  'POST /uavMaterialApp/checkHcNum'(_asked, world, { json }) {
    const lacking = short(world, json.modelList)
    return lacking ? { status: '1', params: lacking.materialName } : yes()
  },
  'POST /uavMaterialApp/saveHcCk': save('2'),

  'POST /uavMaterialApp/getYjckDetail': ({ recipient }, world) =>
    yes({ ckNo: numberOf(storeOutOrders(world).length + 1), officeName: world.person(recipient)?.office.name }),
  'POST /uavMaterialApp/getYjUavMaterialCk': place(true),
  'POST /uavMaterialApp/saveMaterialYjck'(_asked, world, { json }) {
    const lacking = requires(json, ['recipient', 'modelList'])
    if (lacking) return lacking
    // Rows can be present without a device in them, so the presence of modelList is not enough.
    if (!json.modelList.some((row: Row) => row.materialList?.length)) return no('没有扫描设备')
    return issue(world, { orderFlag: '1', requisitionId: '', recipient: json.recipient }, json.modelList)
  },
}

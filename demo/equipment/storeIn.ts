/*
 * Books equipment into store and answers questions about receipts, scanned codes and open
 * purchases. Devices arrive through storeDevices, which moves them to a location and writes a
 * receipt, while saveHcRk raises the counts of consumables and writes its own. For a purchase, the
 * client scans codes through purchaseMatDetail, carries the growing rows itself, and sends them to
 * savePurchaseMaterial, which stores the devices first and then lowers what the order still wants.
 * Stock lives in equipment(world), which the issuing of equipment changes as well.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { filesOf, nameOf, requires } from './papers'
import {
  areaByCode,
  codeOf,
  type Device,
  deviceByCode,
  deviceRecord,
  equipment,
  modelOf,
  placeName,
  placeOf,
  warehouses,
} from './stock'

addMenus('装备仓储', 1330, ['装备入库', 'rkManage'], ['收料管理', 'purchaseMaterial'])
addMenus('装备申请', 1335, ['我的设备', 'queryMaterial'])

interface Counted {
  id: string
  materialNum: number | string
}
/** What came into store in one go: devices by their ids, or consumables with their numbers. */
interface StoreIn {
  id: string
  operator: string
  rkDate: string
  warehouseId?: string
  /**
   * A receipt has either devices or consumables. The list derives its orderFlag from this member,
   * "1" with devices and "2" without, and the two detail requests rely on the other kind being
   * undefined.
   */
  devices?: string[]
  consumables?: Counted[]
  filePath?: string
}
export const storeIns = part((): StoreIn[] => [
  {
    id: 'ek-1',
    operator: 'u-tianjing',
    rkDate: '2026-12-14 09:20:00',
    warehouseId: 'ew-1',
    devices: ['ed-11', 'ed-12', 'ed-13'],
    filePath: '/img/photo.jpg,',
  },
  {
    id: 'ek-2',
    operator: 'u-tianjing',
    rkDate: '2026-12-16 15:05:00',
    warehouseId: 'ew-1',
    consumables: [
      { id: 'em-jy', materialNum: 20 },
      { id: 'em-sd', materialNum: 10 },
    ],
  },
])
const header = (world: World, { id, operator, rkDate, warehouseId }: StoreIn) => ({
  id,
  operators: nameOf(world, operator),
  rkDate,
  warehouseName: warehouses.find(warehouse => warehouse.id === warehouseId)?.name,
})
/**
 * Builds the handler for one kind of receipt; member is the name under which the answer carries
 * its items.
 */
function detail(member: string, itemsOf: (world: World, one: StoreIn) => unknown[] | undefined): Handler {
  return ({ id }, world, { origin }) => {
    const one = storeIns(world).find(record => record.id === id)
    const items = one && itemsOf(world, one)
    // Covers an unknown id as well as a receipt of the other kind, for which itemsOf gives
    // undefined. An empty array would pass.
    if (!items) return no('入库单不存在')
    return yes({
      ...header(world, one),
      [member]: items,
      picList: filesOf(one.filePath),
      currentUrl: `${origin}/static`,
    })
  }
}

interface Placed {
  id: string
  areaId?: string | null
}
/** Puts devices where they were placed, as one record; they are nobody's from then on. */
function storeDevices(world: World, placed: Placed[], record: Pick<StoreIn, 'operator' | 'rkDate' | 'filePath'>) {
  // Looks up every device and place before anything is changed, so that a refusal leaves the store
  // as it was. A null areaId becomes an empty string, which matches no location.
  const found = placed.map(({ id, areaId }) => ({
    device: equipment(world).devices.find(device => device.id === id),
    place: placeOf(world, areaId ?? ''),
  }))
  // One bad entry refuses the whole batch: an unknown device, a missing place or a device already
  // in store. An empty batch is refused too, which found[0] below depends on.
  if (!found.length || found.some(({ device, place }) => !device || !place || device.state === 'stored'))
    return { status: '-1' }
  for (const { device, place } of found)
    Object.assign(device!, { state: 'stored', areaId: place!.id, holder: undefined } satisfies Partial<Device>)
  const { operator, rkDate, filePath } = record
  // A receipt has room for one warehouse, that of the first device. It is found by name because
  // placeOf gives the warehouse's name and not its id, so warehouse names must stay unique.
  storeIns(world).push({
    id: world.newId(),
    operator,
    rkDate,
    filePath,
    warehouseId: warehouses.find(warehouse => warehouse.name === found[0].place!.warehouseName)?.id,
    devices: placed.map(one => one.id),
  })
  return yes()
}

/** What was ordered; an order is done when as many devices of each model have come. */
interface Order {
  id: string
  purchaseNo: string
  projectName: string
  supplierName: string
  pDate: string
  /**
   * How many devices of each model are still to come. savePurchaseMaterial counts these down in
   * place, so they are the rest and not the original order.
   */
  wanted: Record<string, number>
}
export const purchases = part((): Order[] => [
  {
    id: 'ep-1',
    purchaseNo: 'CG20260031',
    projectName: '2026年无人机补充购置',
    supplierName: '岱东航空器材公司',
    pDate: '2026-12-10',
    wanted: { 'em-fx3': 1, 'em-dc3': 1 },
  },
  {
    id: 'ep-2',
    purchaseNo: 'CG20260034',
    projectName: '云台相机更新',
    supplierName: '泉城通用设备公司',
    pDate: '2026-12-19',
    wanted: { 'em-yt2': 1 },
  },
])
interface OrderRow {
  modelId: string
  modelName?: string
  materialList?: Placed[] | null
}
/**
 * The states that checkCodeForMaterial reports as "0": not yet taken in, or handed out to
 * somebody.
 */
const outside: Device['state'][] = ['new', 'issued']

export const answers: Answers = {
  'POST /uavMaterialApp/getRkMaterial': (_asked, world) =>
    yes(
      storeIns(world)
        .map(one => ({ ...header(world, one), orderFlag: one.devices ? '1' : '2' }))
        .toReversed(),
    ),
  'POST /uavMaterialApp/getSbRkDetail': detail(
    'rkDetList',
    (world, { devices }) =>
      devices &&
      equipment(world)
        .devices.filter(device => devices.includes(device.id))
        .map(device => deviceRecord(world, device)),
  ),
  'POST /uavMaterialApp/getHcDetail': detail('rkMDetList', (_world, { consumables }) =>
    consumables?.map(consumable => ({ ...modelOf(consumable.id), ...consumable })),
  ),

  'POST /uavMaterialApp/getWarehouseList': () => yes(warehouses),
  'POST /uavMaterialApp/saveHcRk'(_asked, world, { json }) {
    const lacking = requires(json, ['operator', 'rkDate', 'matList', 'companyId'])
    if (lacking) return lacking
    const models: Counted[] = json.matList.flatMap((group: { modelList: Counted[] }) => group.modelList)
    // Written as a negated comparison so that text which is no number fails too: it becomes NaN,
    // and NaN > 0 is false. An empty string becomes 0 and fails as well.
    if (!models.length || models.some(model => !(Number(model.materialNum) > 0))) return no('入库数量有误，保存失败')
    const { consumables } = equipment(world)
    // Number() is needed because the client may send text: 6 motors plus "4" must give 10, where +
    // alone would join them to "64". A model met for the first time starts from 0, and one listed
    // twice is added twice.
    for (const { id, materialNum } of models) consumables.set(id, (consumables.get(id) ?? 0) + Number(materialNum))
    const { operator, rkDate, warehouseId, filePath } = json
    const counted = models.map(({ id, materialNum }) => ({ id, materialNum }))
    storeIns(world).push({ id: world.newId(), operator, rkDate, warehouseId, filePath, consumables: counted })
    return yes()
  },

  /**
   * "0" a device outside, "2" no code of ours or a device that is gone, "3" bound to nothing, "4" a location's, "5" in
   * store, "6" in repair.
   */
  'GET /uavMaterialApp/checkCodeForMaterial'({ id }, world) {
    if (!codeOf(id)) return { status: '2' }
    // Locations and devices share one series of codes, so the location is tried before the device.
    // With the first data, serial 3 gives "4", 18 gives "0", 25 gives "3" and 32 gives "6".
    if (areaByCode(world, id)) return { status: '4' }
    const device = deviceByCode(world, id)
    if (!device) return { status: '3' }
    if (outside.includes(device.state)) return { status: '0' }
    // Scrapped and lost devices are not in this table and fall through to "2".
    return { status: { stored: '5', repair: '6' }[device.state as string] ?? '2' }
  },
  'POST /uavMaterialApp/getUavMaterialForCode'({ tdCode }, world) {
    const area = areaByCode(world, tdCode)
    if (area) return yes({ areaId: area.id, name: placeName(world, area.id) }, '2')
    const device = deviceByCode(world, tdCode)
    // The areaId is blanked because the device is about to get a new place; the old one must not
    // pass for a choice.
    return device ? yes({ ...deviceRecord(world, device), areaId: '' }, '1') : { status: '3' }
  },
  'POST /uavMaterialApp/getMaterialDet'({ id }, world) {
    const device = equipment(world).devices.find(one => one.id === id)
    // Replaces the code's id by its printed number, the form a person can compare with the label.
    return device ? yes({ ...deviceRecord(world, device), tdCode: codeOf(device.tdCode)?.number }) : no('设备不存在')
  },
  'POST /uavMaterialApp/saveShebeiRk': (_asked, world, { json }) =>
    requires(json, ['operator', 'companyId', 'rkDate', 'rkList']) || storeDevices(world, json.rkList, json),

  'POST /uavMaterialApp/getPurchaseList': (_asked, world) => yes(purchases(world)),
  'POST /uavMaterialApp/getPurchaseDetail'({ id }, world) {
    const order = purchases(world).find(purchase => purchase.id === id)
    if (!order) return no('采购单不存在')
    // Models that have fully arrived stay in wanted with 0 or less and are left out here.
    const wanted = Object.keys(order.wanted).filter(modelId => order.wanted[modelId] > 0)
    return yes(wanted.map(modelId => ({ modelId, modelName: modelOf(modelId)?.materialName })))
  },
  'POST /uavMaterialApp/purchaseMatDetail'(_asked, world, { json }) {
    // Nothing is kept between scans: the client sends its rows, gets them back with the device
    // added, and sends those next time. The outcome is "2" for a location, "1" for a device added,
    // "3" for a code without a new device and "4" for a model not in the rows.
    const rows: OrderRow[] = json?.modelList ?? []
    const area = areaByCode(world, json?.tdCode)
    if (area) return yes({ areaId: area.id, name: placeName(world, area.id) }, '2')
    const device = deviceByCode(world, json?.tdCode)
    if (device?.state !== 'new') return { status: '3' }
    const row = rows.find(one => one.modelId === device.modelId)
    if (!row) return { status: '4' }
    // Scanning a device twice leaves the rows unchanged. The null areaId marks a device still
    // without a place, and storeDevices refuses it until the client fills that in.
    if (!row.materialList?.some(material => material.id === device.id))
      row.materialList = [...(row.materialList ?? []), { ...deviceRecord(world, device), areaId: null }]
    return yes({ modelList: rows }, '1')
  },
  'POST /uavMaterialApp/savePurchaseMaterial'(_asked, world, { json }) {
    const lacking = requires(json, ['operator', 'companyId', 'rkDate', 'modelList'])
    if (lacking) return lacking
    const rows: OrderRow[] = json.modelList
    const answer = storeDevices(
      world,
      rows.flatMap(row => row.materialList ?? []),
      json,
    )
    // The order is touched only after the devices are in store, so a refused receipt leaves its
    // counts alone.
    if (answer.status !== '0') return answer
    // the receipt does not name its order: it is the first that waits for these models
    const order = purchases(world).find(purchase =>
      rows.some(row => row.materialList?.length && purchase.wanted[row.modelId]),
    )
    for (const { modelId, materialList } of rows) if (order) order.wanted[modelId] -= materialList?.length ?? 0
    // With ep-1 wanting one em-fx3 and one em-dc3, receiving ed-21 leaves 0 and 1 and the order
    // stays; ed-23 then brings both to 0 and removes it. The negated test also counts NaN as done,
    // which the subtraction gives for a model the order did not list.
    if (order && Object.values(order.wanted).every(left => !(left > 0)))
      purchases(world).splice(purchases(world).indexOf(order), 1)
    return yes()
  },

  'POST /uavMaterialApp/queryMaterial': ({ userId }, world) =>
    yes(
      equipment(world)
        .devices.filter(device => device.holder === userId && !['scrapped', 'lost'].includes(device.state))
        .map(device => deviceRecord(world, device)),
    ),
}

/*
 * Ties QR codes to devices and storage areas, and answers lookups for suppliers, warehouses,
 * shelves and insurances. A scanned code is first resolved with codeOf, then checked against areas
 * and devices, because one code may mark only one of them. The binding handlers use the same check
 * before they write, and they store the id of the code rather than the scanned text. They change
 * the lists of the world in place, so the next scan already finds the new binding.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { requires } from './papers'
import {
  areaByCode,
  codeOf,
  codes,
  deviceByCode,
  deviceRecord,
  equipment,
  isConsumable,
  modelOf,
  placeOf,
  shelves,
  warehouses,
} from './stock'

addMenus('装备仓储', 1300, ['装备编码', 'uavScanBind'], ['装备货位', 'uavMaterialArea'])

const suppliers = [
  { id: 'eg-1', supplierName: '岱东航空器材公司' },
  { id: 'eg-2', supplierName: '泉城通用设备公司' },
]
/** Each insurance with the serial number of its device. */
export const insurances = part((): { id: string; serialNo: string; insuranceNo?: string }[] =>
  [18, 32, 33].map(serial => ({
    id: `bx-${serial}`,
    serialNo: `SN26000${serial}`,
    insuranceType: '机身险',
    insuranceNo: `PDWR2026370100${serial}`,
    sDate: '2026-01-01 00:00',
    eDate: '2026-12-31 00:00',
  })),
)

/**
 * Only an area that already carries a code counts; one with the same name but no codeId is passed
 * over. The shelf plays no part, so the name is looked for across all areas.
 */
const hasCode = (world: World, name: string) =>
  equipment(world).areas.some(area => area.areaName === name.trim() && area.codeId)
/**
 * The id is the position counted from one, as text: the first label gets "1", the third "3".
 * Reordering the labels would therefore change what a stored id means.
 */
const choices = (...labels: string[]) => labels.map((label, at) => ({ id: String(at + 1), value: label, label }))
/**
 * Here id is the shelf that is to hold the new area, not the area itself.
 */
const newArea = ['tdCode', 'id', 'name', 'columnNo', 'rowNo']
/**
 * Holds when the code exists and neither an area nor a device carries it. Callers rely on the
 * first part when they write codeOf(...)! afterwards.
 */
const free = (world: World, id: string) => codeOf(id) && !areaByCode(world, id) && !deviceByCode(world, id)

/**
 * All refusals come before the push, so a refused binding leaves nothing behind. Consumables are
 * turned away because only devices are kept one by one with a serial number, which must be unique.
 * An unknown supplier id is no refusal: the device is just stored without a supplier name.
 */
const bind: Handler = (asked, world) => {
  const lacking = requires(asked, ['qrCode', 'modelId', 'serialNo', 'operator'])
  if (lacking) return lacking
  if (!free(world, asked.qrCode)) return no('该二维码不可用，绑定失败')
  if (!modelOf(asked.modelId) || isConsumable(asked.modelId)) return no('该型号不是设备，绑定失败')
  const { devices } = equipment(world)
  if (devices.some(device => device.serialNo === asked.serialNo)) return no('该序列号已存在，绑定失败')
  devices.push({
    id: world.newId(),
    tdCode: codeOf(asked.qrCode)!.id,
    modelId: asked.modelId,
    serialNo: asked.serialNo,
    state: 'new',
    areaId: '',
    pMethod: asked.pMethod,
    supplierName: suppliers.find(supplier => supplier.id === asked.gysId)?.supplierName,
    remarks: asked.remarks,
  })
  return yes()
}

export const answers: Answers = {
  'GET /uavMaterialApp/getUavTwoDcode'({ id }, world) {
    // The outcome tells the scanner what it has met: "2" for an unknown code, "02" for an area,
    // "01" for a device, and a plain yes for a code that is still free.
    const code = codeOf(id)
    if (!code) return { status: '2' }
    const tdCode = code.number
    const area = placeOf(world, areaByCode(world, id)?.id)
    if (area) return yes({ tdCode, area }, '02')
    const device = deviceByCode(world, id)
    // the maker's serial number is printed on the label; the keeper may have entered another
    const printed = `SN27${String(codes.indexOf(code) + 1).padStart(5, '0')}`
    // The printed number follows from the place of the code in the list: the first gives
    // SN2700001, the twelfth SN2700012. Inserting a code in the middle would shift the numbers of
    // those after it.
    if (!device) return yes({ tdCode, serialNo: printed })
    const { modelName, typeName, serialNo } = deviceRecord(world, device)
    return yes(
      { tdCode, serialNo: printed, material: { modelName, typeName, serialNo, pMethod: device.pMethod } },
      '01',
    )
  },
  'GET /uavMaterialApp/findGysList': () => yes(suppliers),
  'POST /uavMaterialApp/getParentType': ({ modelId }) => ({ status: modelOf(modelId) ? '0' : '1' }),
  'POST /uavMaterialApp/saveMaterialBind': bind,

  'GET /uavMaterialApp/getWarehouse': () => yes(warehouses),
  'GET /uavMaterialApp/chooseShelev'({ pId }, world) {
    // pId may name a warehouse or a shelf. If shelves belong to it they are the answer; otherwise
    // it is taken for a shelf and its areas are listed, which gives an empty list for an unknown
    // id.
    const below = shelves.filter(shelve => shelve.warehouseId === pId).map(({ id, name }) => ({ id, name, type: '1' }))
    const areas = equipment(world).areas.filter(area => area.shelfId === pId)
    return yes(below.length ? below : areas.map(({ id }) => placeOf(world, id)))
  },
  'POST /uavMaterialApp/checkAreaCode': ({ name }, world) => ({ status: hasCode(world, name) ? '1' : '0' }),
  'POST /uavMaterialApp/saveArea'(asked, world) {
    const area = equipment(world).areas.find(one => one.id === asked.id)
    // Gives an existing area its first code; one that has a codeId is refused. The answer of
    // requires serves only as a truth value here, so each failure ends in the same "-1".
    if (requires(asked, ['tdCode', 'id']) || !area || area.codeId || !free(world, asked.tdCode)) return { status: '-1' }
    Object.assign(area, { codeId: codeOf(asked.tdCode)!.id, remark: asked.remark })
    return yes()
  },
  'POST /uavMaterialApp/checkQrCode': (asked, world) =>
    requires(asked, newArea) || { status: areaByCode(world, asked.tdCode) ? '1' : '0' },
  'POST /uavMaterialApp/saveAreaForCode'(asked, world) {
    // Unlike saveArea, this creates the area together with its code, so the shelf must exist.
    const shelf = shelves.find(shelve => shelve.id === asked.id)
    if (requires(asked, newArea) || !shelf || !free(world, asked.tdCode)) return { status: '-1' }
    const { tdCode, id: shelfId, name: areaName, length, width, height, columnNo, rowNo, remark } = asked
    const place = { shelfId, areaName, length, width, height, columnNo, rowNo, remark }
    equipment(world).areas.push({ id: world.newId(), codeId: codeOf(tdCode)!.id, ...place })
    return yes()
  },

  'POST /uavMaterialApp/getInsuracneType': () => yes(choices('机身险', '第三者责任险', '综合险')),
  'POST /uavMaterialApp/saveInsurance'(_asked, world, { json }) {
    if (requires(json, ['serialNo', 'operator'])) return { status: '-1' }
    // An insurance is joined to its device by serial number, not by id, so a number that no device
    // has would leave it unreachable.
    if (!equipment(world).devices.some(device => device.serialNo === json.serialNo))
      return no('没有该序列号的设备，保存失败')
    insurances(world).push({ id: world.newId(), ...json })
    return yes()
  },
}

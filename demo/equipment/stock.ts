import { createHash } from 'node:crypto'
import { addCodes } from '../codes'
import { part, type World } from '../world'

/** The one store of drone equipment: devices, each with a code, and consumables counted by model. */

export interface Model {
  id: string
  materialName: string
  typeId: string
  typeName: string
  proFactory: string
}
interface Type {
  id: string
  name: string
  models: [id: string, name: string, factory: string][]
}
interface Branch {
  id: string
  name: string
  /** "4" for consumables and spare parts. */
  category?: string
  types: Type[]
}
const branches: Branch[] = [
  {
    id: 'eb-1',
    name: '无人机',
    types: [
      {
        id: 'et-1',
        name: '多旋翼无人机',
        models: [
          ['em-fx3', 'FX-300 四旋翼', '泉城航空'],
          ['em-fx2', 'FX-200 四旋翼', '泉城航空'],
        ],
      },
      { id: 'et-2', name: '固定翼无人机', models: [['em-gy5', 'GY-5 固定翼', '岱东飞行器']] },
    ],
  },
  {
    id: 'eb-2',
    name: '电池与载荷',
    types: [
      { id: 'et-3', name: '智能电池', models: [['em-dc3', 'DC-300 电池', '泉城航空']] },
      { id: 'et-4', name: '云台相机', models: [['em-yt2', 'YT-20 云台相机', '岱东光电']] },
    ],
  },
  {
    id: 'eb-3',
    name: '备品备件',
    category: '4',
    types: [
      {
        id: 'et-5',
        name: '桨叶与电机',
        models: [
          ['em-jy', 'JY-21 桨叶', '泉城航空'],
          ['em-dj', 'DJ-35 电机', '泉城航空'],
        ],
      },
      { id: 'et-6', name: '存储与线材', models: [['em-sd', '128G 存储卡', '岱东光电']] },
    ],
  },
]
const asModel =
  ({ id: typeId, name: typeName }: Type) =>
  ([id, materialName, proFactory]: Type['models'][number]): Model => ({
    id,
    materialName,
    typeId,
    typeName,
    proFactory,
  })
const allTypes = branches.flatMap(branch => branch.types)
export const models = allTypes.flatMap(type => type.models.map(asModel(type)))
export const modelOf = (id?: string) => models.find(model => model.id === id)
export const isConsumable = (modelId?: string) =>
  !!branches.find(branch => branch.category)?.types.some(type => type.models.some(([id]) => id === modelId))

/** The top of the tree of types, with all that lies below it. */
export const topTypes = (category?: string) =>
  branches
    .filter(branch => !category || branch.category === category)
    .map(({ id, name, types }) => ({
      id,
      name,
      typeList: types.map(type => ({ id: type.id, name: type.name, modelList: type.models.map(asModel(type)) })),
    }))
/** What lies below a branch or a type. */
export function nodesBelow(pId: string) {
  const branch = branches.find(one => one.id === pId)
  if (branch) return branch.types.map(({ id, name }) => ({ id, name, isModel: '0' }))
  const type = allTypes.find(one => one.id === pId)
  return type?.models.map(([id, name, proFactory]) => ({ id, name, proFactory, isModel: '1' }))
}

let lastNumber = 100
/** The service gives applications of all kinds their number from one row, as it is not told the kind. */
export const applyNumber = (serial = ++lastNumber) => `SQ2026${String(serial).padStart(4, '0')}`

/** The printed codes, by their serial: 1 to 6 on storage locations, 11 to 24 and 31 to 40 on devices, others free. */
export const code = (serial: number) => ({
  id: createHash('md5').update(`drone label ${serial}`).digest('hex'),
  number: `WRJ2026${String(serial).padStart(4, '0')}`,
})
export const codes = Array.from({ length: 44 }, (_, at) => code(at + 1))
export const codeOf = (id?: string) => codes.find(one => one.id === id || one.number === id)
/** What a code's picture says. */
export const codeText = (serial: number) => `${code(serial).id},${code(serial).number}`

export const warehouses = [
  { id: 'ew-1', name: '无人机库房' },
  { id: 'ew-2', name: '电池防爆间' },
]
export const shelves = [
  { id: 'es-1', name: 'A1 货架', warehouseId: 'ew-1' },
  { id: 'es-2', name: 'A2 货架', warehouseId: 'ew-1' },
  { id: 'es-3', name: '防爆柜', warehouseId: 'ew-2' },
]
/** A place on a shelf; it has a code once one is bound to it. */
export interface Area {
  id: string
  shelfId: string
  areaName: string
  codeId?: string
  length?: string
  width?: string
  height?: string
  columnNo?: string
  rowNo?: string
  remark?: string
}
/** Where a device is in its life. */
type DeviceState = 'new' | 'stored' | 'issued' | 'repair' | 'scrapped' | 'lost'
export interface Device {
  id: string
  /** The id of its code. */
  tdCode: string
  modelId: string
  serialNo: string
  state: DeviceState
  areaId: string
  /** Who has it, or had it last; nobody once it is back in store. */
  holder?: string
  pMethod?: string
  supplierName?: string
  remarks?: string
}

const firstDevices: [serial: number, modelId: string, state: DeviceState, areaId?: string, holder?: string][] = [
  [11, 'em-fx3', 'stored', 'ea-1'],
  [12, 'em-fx3', 'stored', 'ea-1'],
  [13, 'em-fx2', 'stored', 'ea-2'],
  [14, 'em-gy5', 'stored', 'ea-3'],
  [15, 'em-dc3', 'stored', 'ea-5'],
  [16, 'em-dc3', 'stored', 'ea-5'],
  [17, 'em-yt2', 'stored', 'ea-2'],
  [18, 'em-fx3', 'issued', '', 'u-chenfei'],
  [19, 'em-dc3', 'issued', '', 'u-chenfei'],
  [20, 'em-fx2', 'issued', '', 'u-xuming'],
  [21, 'em-fx3', 'new'],
  [22, 'em-fx2', 'new'],
  [23, 'em-dc3', 'new'],
  [24, 'em-yt2', 'new'],
  // damaged, worn out or lost; see the applications for them
  [31, 'em-fx3', 'issued', '', 'u-chenfei'],
  [32, 'em-fx2', 'repair', '', 'u-chenfei'],
  [33, 'em-yt2', 'repair', '', 'u-chenfei'],
  [34, 'em-fx2', 'scrapped'],
  [35, 'em-dc3', 'issued', '', 'u-chenfei'],
  [36, 'em-fx3', 'lost'],
  [37, 'em-fx2', 'issued', '', 'u-chenfei'],
  [38, 'em-dc3', 'issued', '', 'u-chenfei'],
  [39, 'em-yt2', 'issued', '', 'u-chenfei'],
  [40, 'em-fx2', 'issued', '', 'u-chenfei'],
]
export const equipment = part(() => ({
  areas: [
    ...['es-1', 'es-1', 'es-2', 'es-2', 'es-3', 'es-3'].map((shelfId, at): Area => ({
      id: `ea-${at + 1}`,
      shelfId,
      areaName: `${at % 2 === 0 ? '上' : '下'}层`,
      codeId: code(at + 1).id,
      length: '120',
      width: '60',
      height: '50',
      columnNo: String((at % 2) + 1),
      rowNo: '1',
    })),
    // no code is bound to these yet
    { id: 'ea-7', shelfId: 'es-1', areaName: '顶层', columnNo: '3', rowNo: '1' } as Area,
    { id: 'ea-8', shelfId: 'es-2', areaName: '顶层左', columnNo: '3', rowNo: '1' } as Area,
  ],
  devices: firstDevices.map(([serial, modelId, state, areaId = '', holder]): Device => ({
    id: `ed-${serial}`,
    tdCode: code(serial).id,
    modelId,
    serialNo: `SN26${String(serial).padStart(5, '0')}`,
    state,
    areaId,
    holder,
    pMethod: '1',
    supplierName: '岱东航空器材公司',
  })),
  /** Consumables in store, by model. */
  consumables: new Map([
    ['em-jy', 40],
    ['em-dj', 6],
    ['em-sd', 15],
  ]),
}))

export const deviceByCode = (world: World, codeId?: string) =>
  equipment(world).devices.find(device => device.tdCode === codeOf(codeId)?.id)
export const areaByCode = (world: World, codeId?: string) =>
  equipment(world).areas.find(area => area.codeId && area.codeId === codeOf(codeId)?.id)
export function placeOf(world: World, areaId?: string) {
  const area = equipment(world).areas.find(one => one.id === areaId)
  const shelf = shelves.find(shelve => shelve.id === area?.shelfId)
  const warehouse = warehouses.find(one => one.id === shelf?.warehouseId)
  return area && { ...area, shelveName: shelf?.name, warehouseName: warehouse?.name, remarks: area.remark }
}
/** What a place is called away from its shelf: several shelves have an "上层". */
export function placeName(world: World, areaId?: string) {
  const place = placeOf(world, areaId)
  return place && `${place.shelveName} ${place.areaName}`
}
/** A device as the service answers it. */
export function deviceRecord(world: World, { id, tdCode, modelId, serialNo, areaId, supplierName, remarks }: Device) {
  const { materialName: modelName, typeName, proFactory } = modelOf(modelId)!
  const name = placeName(world, areaId)
  return { id, tdCode, serialNo, modelId, modelName, typeName, proFactory, areaId, name, supplierName, remarks }
}
/** The devices of one model, as the service lists them. */
export interface ModelRow {
  id: string
  materialName: string
  materialList: ReturnType<typeof deviceRecord>[]
}
export function rowsOf(world: World, deviceIds: readonly string[]) {
  const rows: ModelRow[] = []
  for (const device of equipment(world).devices.filter(one => deviceIds.includes(one.id))) {
    const record = deviceRecord(world, device)
    const row = rows.find(one => one.id === device.modelId)
    if (row) row.materialList.push(record)
    else rows.push({ id: device.modelId, materialName: record.modelName, materialList: [record] })
  }
  return rows
}
/** The ids of the devices in rows that a client sends back. */
export const idsIn = (rows?: ModelRow[]) => (rows ?? []).flatMap(row => (row.materialList ?? []).map(one => one.id))

const states: Record<DeviceState, string> = {
  new: '待入库',
  stored: '在库',
  issued: '已领用',
  repair: '维修中',
  scrapped: '已报废',
  lost: '已丢失',
}
addCodes('无人机设备标签', world =>
  codes.flatMap(({ id, number }) => {
    const device = deviceByCode(world, id)
    if (!device) return []
    const holder = device.state === 'issued' && `${world.person(device.holder ?? '')?.empName}持有`
    return [[`${id},${number}`, modelOf(device.modelId)!.materialName, holder || states[device.state], number]]
  }),
)
addCodes('无人机货位标签', world =>
  codes.flatMap(({ id, number }) => {
    const place = placeName(world, areaByCode(world, id)?.id)
    return place ? [[`${id},${number}`, place, number]] : []
  }),
)
addCodes('无人机空白标签', world =>
  codes
    .filter(({ id }) => !deviceByCode(world, id) && !areaByCode(world, id))
    .map(({ id, number }) => [`${id},${number}`, number]),
)

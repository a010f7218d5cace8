import { type Answers, type Handler, no, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { insurances } from './codes'
import {
  type Accident,
  accidentRecord,
  type CaseAnalysis,
  caseRecord,
  filesOf,
  matching,
  nameOf,
  requires,
  signed,
  type Step,
  stepBy,
} from './papers'
import { scrapOf } from './scraps'
import { areaByCode, codeOf, deviceByCode, deviceRecord, equipment, idsIn, type ModelRow, rowsOf } from './stock'

addMenus('装备申请', 1311, ['维保申请', 'repairApply'])
addMenus('装备仓储', 1315, ['维修记录', 'wxRecords'])

/** One device of an application: "03" under repair, "04" repaired, "05" scrapped. */
interface Repaired {
  deviceId: string
  repairStatus: string
  received?: boolean
  registration?: Record<string, string>
}
export interface Repair {
  id: string
  repairNo: string
  /** "1" repair, "2" maintenance. */
  repairType: string
  /** "0" kept, "1" and "2" with its approvers, "3" returned, "4" passed, "5" repaired, "7" back with its applicant. */
  status: string
  operatorId: string
  hwFault: string
  swFault: string
  reason: string
  faultDate: string
  positionName: string
  items: Repaired[]
  filePath: string
  fiPath: string
  accident?: Accident
  caseAnalysis?: CaseAnalysis
  steps: Step[]
}

const crash: Accident = {
  weatherCondition: '多云,大风',
  accidentSummary: '降落时侧翻，桨叶击打地面。',
  staffs: '陈飞',
  materialTypeName: '多旋翼无人机',
  accidentReason: '降落点地面不平',
  counterMeasures: '使用停机坪起降',
  problem: '起降点勘察不细',
  accidentPath: '/img/photo.jpg,',
}
export const repairs = part((world): Repair[] => {
  const of = (
    serial: number,
    repairType: string,
    status: string,
    device: number,
    reason: string,
    repairStatus = '03',
  ): Repair => ({
    id: `ep-${serial}`,
    repairNo: `WX2026${String(serial).padStart(4, '0')}`,
    repairType,
    status,
    operatorId: 'u-chenfei',
    hwFault: repairType === '1' ? '机臂断裂,桨叶损坏' : '电机异响',
    swFault: '',
    reason,
    faultDate: `2026-12-${10 + serial}`,
    positionName: world.towers[serial * 3].towerName,
    items: [{ deviceId: `ed-${device}`, repairStatus, received: status === '7' }],
    filePath: repairType === '1' ? '/img/photo.jpg,' : '',
    fiPath: '',
    accident: repairType === '1' ? crash : undefined,
    steps: status === '0' ? [] : [stepBy(world, 'u-chenfei', '提交申请')],
  })
  return [
    of(1, '1', '1', 31, '降落侧翻，机臂断裂'),
    of(2, '2', '0', 39, '使用满200小时保养'),
    of(3, '1', '3', 40, '桨叶磨损'),
    of(4, '1', '4', 32, '撞树后云台失灵'),
    of(5, '2', '5', 33, '云台保养', '04'),
    of(6, '1', '7', 18, '更换电机', '04'),
    of(7, '1', '7', 34, '坠落后无维修价值', '05'),
  ]
})
export const repairOf = (world: World, id?: string) => repairs(world).find(repair => repair.id === id)

export function repairRecord(world: World, one: Repair) {
  const { items, steps: _, filePath, fiPath, accident, caseAnalysis, operatorId, ...record } = one
  return {
    ...record,
    applicantName: nameOf(world, operatorId),
    deptName: world.person(operatorId)?.office.name,
    modelList: rowsOf(
      world,
      items.map(item => item.deviceId),
    ),
    picList: filesOf(filePath),
    fileList: filesOf(fiPath),
    caseNumber: caseAnalysis?.caseNo,
    accidentAnalysis: accident && accidentRecord(one.positionName, accident),
    caseAnalysis: caseRecord(caseAnalysis),
  }
}
/** The last approver has passed it: its devices go to the workshop. */
export function sendToRepair(world: World, one: Repair) {
  one.status = '4'
  for (const device of devicesOf(world, one)) Object.assign(device, { state: 'repair', areaId: '' })
}
const devicesOf = (world: World, { items }: Repair) =>
  equipment(world).devices.filter(device => items.some(item => item.deviceId === device.id))

const list: Handler = (asked, world) =>
  yes(
    repairs(world)
      .filter(repair => repair.operatorId === asked.operatorId)
      .map(repair => repairRecord(world, repair))
      .filter(matching(asked))
      .toReversed(),
  )
/** While its applicant has it, he can delete it; until it has been decided, he can take it back. */
const remove =
  (statuses: string[]): Handler =>
  ({ id }, world) => {
    const one = repairOf(world, id)
    if (!one) return no('申请单不存在')
    if (!statuses.includes(one.status)) return no('该申请单已审批，操作失败')
    repairs(world).splice(repairs(world).indexOf(one), 1)
    return yes()
  }

const save: Handler = (_asked, world, { json, user }) => {
  const old = repairOf(world, json?.id)
  const needed = ['applyNo', 'repairtype', 'officeId', 'companyId', 'modelList', 'accident']
  const lacking = requires(json, ['saveType', 'operatorId', ...(old ? [] : needed)])
  if (lacking) return lacking
  if (old && !['0', '3'].includes(old.status)) return no('该申请单已提交，不能修改')
  if (!old && repairs(world).some(repair => repair.repairNo === json.applyNo)) return no('该申请单已保存')
  const submitted = String(json.saveType) === '1'
  if (submitted && !json.signUrl) return no('请先签名')
  if (!old && !idsIn(json.modelList).length) return no('申请单没有设备')
  const one: Repair = old ?? {
    id: world.newId(),
    repairNo: json.applyNo,
    repairType: json.repairtype,
    status: '0',
    operatorId: json.operatorId,
    hwFault: json.hwFault ?? '',
    swFault: json.swFault ?? '',
    reason: json.remarks ?? '',
    faultDate: json.lyDate ?? '',
    positionName: json.positionName || (world.tower(json.accidentPosition)?.towerName ?? ''),
    items: idsIn(json.modelList).map(deviceId => ({ deviceId, repairStatus: '03' })),
    filePath: json.filePath ?? '',
    fiPath: json.fiPath ?? '',
    accident: json.accident,
    steps: [],
  }
  if (!old) repairs(world).push(one)
  if (submitted) {
    signed(world, json.signUrl)
    one.status = '1'
    one.steps.push(stepBy(world, user?.id, '提交申请'))
  }
  return yes(repairRecord(world, one))
}

/** Hands repaired devices back to whoever applied. */
function receive(world: World, one: Repair | undefined, deviceIds: string[]) {
  const due = one?.items.filter(item => deviceIds.includes(item.deviceId) && item.repairStatus === '04') ?? []
  if (!one || !due.length) return no('设备尚未修好，不能接收')
  for (const item of due) {
    item.received = true
    const device = equipment(world).devices.find(({ id }) => id === item.deviceId)!
    Object.assign(device, { state: 'issued', holder: one.operatorId })
  }
  if (one.items.every(item => item.received || item.repairStatus === '05')) one.status = '7'
  return yes(repairRecord(world, one))
}

/** One line for each device whose repair has been passed. */
const records = (world: World) =>
  repairs(world)
    .filter(repair => ['4', '5', '7'].includes(repair.status))
    .flatMap(repair =>
      repair.items.map(({ deviceId, repairStatus }) => {
        const device = equipment(world).devices.find(({ id }) => id === deviceId)!
        const { serialNo, modelName, typeName, proFactory } = deviceRecord(world, device)
        return {
          repairId: repair.id,
          materialId: deviceId,
          status: { '04': '5', '05': '9' }[repairStatus] ?? '4',
          repairStatus,
          repairNo: repair.repairNo,
          repairType: repair.repairType,
          serialNo,
          modelName,
          typeName,
          proFactory,
          hwFault: repair.hwFault,
          applicantName: nameOf(world, repair.operatorId),
          applyDeptName: world.person(repair.operatorId)?.office.name,
        }
      }),
    )
/** Writes down how the repair of one device ended. */
function conclude(world: World, json: Record<string, any> | undefined, repairStatus: string) {
  const lacking = requires(json, ['repairId', 'materialId'])
  if (lacking) return lacking
  const one = repairOf(world, json!.repairId)
  const item = one?.items.find(({ deviceId }) => deviceId === json!.materialId)
  if (!one || !item || one.status !== '4') return no('该设备不在维修中，操作失败')
  Object.assign(item, { repairStatus, registration: json })
  if (repairStatus === '05') devicesOf(world, one).find(({ id }) => id === item.deviceId)!.state = 'scrapped'
  if (one.items.every(each => each.repairStatus === '05')) one.status = '7'
  else if (one.items.every(each => each.repairStatus !== '03')) one.status = '5'
  return yes()
}

const faults = ['机臂断裂', '桨叶损坏', '电机异响', '云台失灵', '电池鼓包', '图传中断']
export const answers: Answers = {
  'POST /uavMaterialApp/getMaterialFault': () =>
    yes({ hardFaultList: faults.map((label, at) => ({ id: `hf-${at + 1}`, value: label, label })) }),
  'POST /uavMaterialApp/getTowerList': ({ towerName }, world) =>
    yes(
      towerName
        ? world.towers
            .filter(tower => tower.towerName.includes(towerName))
            .map(({ id, towerName }) => ({ id, towerName }))
        : world.lines.map(({ id, name: lineName }) => ({ id, lineName })),
    ),
  'GET /uavMaterialApp/geTowerByLine': ({ id }, world) =>
    yes(world.lines.find(line => line.id === id)?.towers.map(({ id, towerName }) => ({ id, towerName })) ?? []),
  /** Who applies for a repair, for scrapping or for a write-off scans devices that are outside. */
  'POST /uavMaterialApp/getYjUavMaterialCk': replacing((_asked, world, { json }, replaced) => {
    const device = deviceByCode(world, json?.tdCode)
    if (!device || device.state === 'stored') return replaced()
    const rows: ModelRow[] = json.modelList ?? []
    return yes(rowsOf(world, [...idsIn(rows), device.id]))
  }),

  'POST /uavMaterialApp/getRepairOrder': list,
  'POST /uavMaterialApp/getRepairOrderPage': list,
  'POST /uavMaterialApp/getRepairDetail'({ id }, world) {
    const one = repairOf(world, id)
    return one ? yes(repairRecord(world, one)) : no('申请单不存在')
  },
  'POST /uavMaterialApp/getAccidentDetail'({ id }, world) {
    const one = repairOf(world, id) ?? scrapOf(world, id)
    return one?.accident ? yes(accidentRecord(one.positionName, one.accident)) : no('没有事故报告')
  },
  'POST /uavMaterialApp/saveRepair': save,
  'POST /uavMaterialApp/deleteRepair': remove(['0', '3']),
  'POST /uavMaterialApp/cancleRepair': remove(['0', '1', '3']),
  'POST /uavMaterialApp/jsMaterial': ({ id, materialId }, world) => receive(world, repairOf(world, id), [materialId]),
  'POST /uavMaterialApp/qbjsMaterial': (_asked, world, { json }) =>
    requires(json, ['id', 'modelList']) || receive(world, repairOf(world, json.id), idsIn(json.modelList)),

  'POST /uavMaterialApp/getRepairMaterial': (asked, world) => yes(records(world).filter(matching(asked)).toReversed()),
  'POST /uavMaterialApp/getMaterialBx'({ materialId }, world) {
    const device = equipment(world).devices.find(({ id }) => id === materialId)
    return yes(insurances(world).filter(({ serialNo }) => serialNo === device?.serialNo))
  },
  'GET /uavMaterialApp/getRepairMaterialBySm'({ id }, world) {
    if (!codeOf(id)) return { status: '2' }
    if (areaByCode(world, id)) return { status: '4' }
    const device = deviceByCode(world, id)
    if (!device) return { status: '3' }
    const found = records(world).find(record => record.materialId === device.id && record.status === '4')
    if (!found) return { status: '1' }
    const { repairId, materialId, applyDeptName, applicantName, hwFault, repairType } = found
    const repair = { applyDeptName, applicantName, hwFault, repairType }
    return yes({ ...deviceRecord(world, device), picList: filesOf('/img/photo.jpg,'), repairId, materialId, repair })
  },
  'POST /uavMaterialApp/saveRepairDj': (_asked, world, { json }) =>
    requires(json, ['applicant']) || conclude(world, json, '04'),
  'POST /uavMaterialApp/saveBfRepair': (_asked, world, { json }) => conclude(world, json, '05'),
}

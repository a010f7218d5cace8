/*
 * Carries repair applications from the first draft to the return of the devices. An application is
 * saved and submitted, sendToRepair marks it approved and moves its devices to the workshop,
 * conclude writes down the result for each device, and receive hands repaired ones back. Progress
 * is kept twice: in repairStatus for the single device and in status for the whole application,
 * which is worked out again from the items after each step. The states of the devices in the
 * equipment stock must follow the same steps, so a change to one usually needs the other.
 */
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
import {
  applyNumber,
  areaByCode,
  codeOf,
  deviceByCode,
  deviceRecord,
  equipment,
  idsIn,
  type ModelRow,
  rowsOf,
} from './stock'

addMenus('装备申请', 1311, ['维保申请', 'repairApply'])
addMenus('装备仓储', 1315, ['维修记录', 'wxRecords'])

/** One device of an application: "03" not repaired yet, "04" repaired, "05" scrapped. */
interface RepairItem {
  /**
   * The id in the equipment stock, neither the QR code nor the serial number; lookups by it assume
   * that the device still exists.
   */
  deviceId: string
  repairStatus: string
  /**
   * Kept apart from repairStatus because a repaired device stays in the workshop until it is
   * handed back.
   */
  received?: boolean
  /**
   * The whole request with which the result was registered; a correction replaces it.
   */
  registration?: Record<string, string>
}
export interface Repair {
  id: string
  repairNo: string
  /** "1" repair, "2" maintenance. */
  repairType: string
  /**
   * "0" kept, "1" and "2" with its approvers, "3" sent back by an approver, "4" approved, "5" repaired, "7" ended:
   * every device handed back or scrapped.
   */
  status: string
  operatorId: string
  hwFault: string
  swFault: string
  reason: string
  faultDate: string
  /**
   * The name of the place as text, not the id of a tower, so it may also be a place that is no
   * tower.
   */
  positionName: string
  items: RepairItem[]
  /**
   * Paths joined by commas. A trailing comma does no harm, since filesOf drops empty parts:
   * "/img/photo.jpg," gives one file.
   */
  filePath: string
  fiPath: string
  accident?: Accident
  caseAnalysis?: CaseAnalysis
  /**
   * Grows by one entry with each submission; repairRecord leaves it out of its answer.
   */
  steps: Step[]
}

/**
 * One object shared by the sample repairs of type "1". Changing a member on one of them would
 * change it on the others.
 */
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
/**
 * The samples cover the statuses from a draft to an ended repair, so each screen has something to
 * show. Their serial also picks the tower at serial * 3, so serial 7 needs at least 22 towers in
 * the world.
 */
export const repairs = part((world): Repair[] => {
  type Begun = Pick<Repair, 'repairType' | 'status' | 'reason'> & {
    serial: number
    device: number
    repairStatus?: string
  }
  // The numbers start at 20 + serial, which keeps them apart from the sample requisitions with 1
  // to 8. Serial 4 gets number 24, the fault date 2026-12-14 and the tower at index 12. An item
  // counts as received only in an ended repair, and a draft has no steps yet.
  const begun = ({ serial, repairType, status, device, reason, repairStatus = '03' }: Begun): Repair => ({
    id: `ep-${serial}`,
    repairNo: applyNumber(20 + serial),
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
    begun({ serial: 1, repairType: '1', status: '1', device: 31, reason: '降落侧翻，机臂断裂' }),
    begun({ serial: 2, repairType: '2', status: '0', device: 39, reason: '使用满200小时保养' }),
    begun({ serial: 3, repairType: '1', status: '3', device: 40, reason: '桨叶磨损' }),
    begun({ serial: 4, repairType: '1', status: '4', device: 32, reason: '撞树后云台失灵' }),
    begun({ serial: 5, repairType: '2', status: '5', device: 33, reason: '云台保养', repairStatus: '04' }),
    begun({ serial: 6, repairType: '1', status: '7', device: 18, reason: '更换电机', repairStatus: '04' }),
    begun({ serial: 7, repairType: '1', status: '7', device: 34, reason: '坠落后无维修价值', repairStatus: '05' }),
  ]
})
export const repairOf = (world: World, id?: string) => repairs(world).find(repair => repair.id === id)

/**
 * Turns the stored form into the one the screens read: ids of the applicant and the devices become
 * names and rows, and joined paths become lists of files. What is taken out of the rest in the
 * first line would otherwise be sent raw.
 */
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
/** An application has been approved: its devices go to the workshop. */
export function sendToRepair(world: World, one: Repair) {
  // The area is cleared along with the state, so that a device in the workshop no longer occupies
  // a place on a shelf.
  one.status = '4'
  for (const device of devicesOf(world, one)) Object.assign(device, { state: 'repair', areaId: '' })
}
/**
 * Gives the stock's own device objects, not copies; callers change them directly.
 */
const devicesOf = (world: World, { items }: Repair) =>
  equipment(world).devices.filter(device => items.some(item => item.deviceId === device.id))

/**
 * The search runs on the finished records, so words such as the applicant's name can be found, but
 * nothing inside nested lists. New applications are appended, hence the reversal to show the
 * latest first.
 */
const list: Handler = (asked, world) =>
  yes(
    repairs(world)
      .filter(repair => repair.operatorId === asked.operatorId)
      .map(repair => repairRecord(world, repair))
      .filter(matching(asked))
      .toReversed(),
  )
/** Deletes an application that stands at one of these statuses. */
const remove =
  (statuses: string[]): Handler =>
  ({ id }, world) => {
    // The caller chooses the statuses: deleting allows "0" and "3", cancelling also "1". The entry
    // is cut out of the shared list itself, since a filtered copy would leave the world unchanged.
    const one = repairOf(world, id)
    if (!one) return no('操作失败，申请单不存在')
    if (!statuses.includes(one.status)) return no('该申请单已审批，操作失败')
    repairs(world).splice(repairs(world).indexOf(one), 1)
    return yes()
  }

/** Stores a new application, to keep it or to submit it. A stored one can only be submitted: it stays as it is. */
const save: Handler = (_asked, world, { json, user }) => {
  // A known id means an existing application, for which only saveType and operatorId are needed,
  // because its content is not read from the request again.
  const old = repairOf(world, json?.id)
  const needed = ['applyNo', 'repairtype', 'officeId', 'companyId', 'modelList', 'accident']
  const lacking = requires(json, ['saveType', 'operatorId', ...(old ? [] : needed)])
  if (lacking) return lacking
  if (old && !['0', '3'].includes(old.status)) return no('该申请单已提交，不能修改')
  // Keeps application numbers unique among repairs; without it, saving a new form twice would
  // store two applications.
  if (!old && repairs(world).some(repair => repair.repairNo === json.applyNo)) return no('该申请单已保存')
  // The comparison goes through text, so both 1 and "1" submit.
  const submitted = String(json.saveType) === '1'
  if (submitted && !json.signUrl) return no('请先签名')
  if (!old && !idsIn(json.modelList).length) return no('申请单没有设备')
  // For an old application this is the stored object itself, so the changes below reach the list
  // without another write. A new one starts as a draft with each device at "03". The place falls
  // back from the typed name to the name of the chosen tower, and then to empty text.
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
  // Nothing is stored before this point, so each refusal above leaves the list as it was.
  if (!old) repairs(world).push(one)
  // Without submission the status stays: a new application remains at "0", and one that was sent
  // back remains at "3".
  if (submitted) {
    signed(world, json.signUrl)
    one.status = '1'
    one.steps.push(stepBy(world, user?.id, '提交申请'))
  }
  return yes(repairRecord(world, one))
}

/** Hands repaired devices back to whoever applied. */
function receive(world: World, one: Repair | undefined, deviceIds: string[]) {
  // Asked devices that are not repaired yet, or that are scrapped, are passed over silently; it is
  // a refusal only if none is left. With one device at "04" and one at "03", the first is handed
  // back and the application stays open.
  const due = one?.items.filter(item => deviceIds.includes(item.deviceId) && item.repairStatus === '04') ?? []
  if (!one || !due.length) return no('接收失败，设备尚未修好')
  for (const item of due) {
    item.received = true
    const device = equipment(world).devices.find(({ id }) => id === item.deviceId)!
    // The applicant becomes the holder, whoever made the request.
    Object.assign(device, { state: 'issued', holder: one.operatorId })
  }
  // Scrapped devices never come back and so must not hold up the end. With items at "04" and "05",
  // receiving the first one ends the application; a further item at "03" would keep it open.
  if (one.items.every(item => item.received || item.repairStatus === '05')) one.status = '7'
  return yes(repairRecord(world, one))
}

/** One line for each device whose repair has been approved. */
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
          // "4" to be registered, "5" repaired, "9" scrapped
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
/** Writes down how the repair of one device ended; what was written down before can be corrected. */
function conclude(world: World, json: Record<string, any> | undefined, repairStatus: string) {
  // This check also covers a missing body, which is why json! holds below.
  const lacking = requires(json, ['repairId', 'materialId'])
  if (lacking) return lacking
  const one = repairOf(world, json!.repairId)
  const item = one?.items.find(({ deviceId }) => deviceId === json!.materialId)
  // An ended application is closed to corrections; at "5" they are still possible, as long as
  // devices wait to be handed back.
  if (!one || !item || !['4', '5'].includes(one.status)) return no('该设备不在维修中，操作失败')
  Object.assign(item, { repairStatus, registration: json })
  // Scrapping takes effect on the device at once. A repaired one keeps its state here and changes
  // it only when it is received.
  if (repairStatus === '05') devicesOf(world, one).find(({ id }) => id === item.deviceId)!.state = 'scrapped'
  // The order of the two tests matters, since items that are all "05" would pass the second as
  // well. Two at "05" give "7", because nothing is left to hand back; "04" with "05" gives "5";
  // "03" with "05" leaves the status alone.
  if (one.items.every(each => each.repairStatus === '05')) one.status = '7'
  else if (one.items.every(each => each.repairStatus !== '03')) one.status = '5'
  return yes()
}

/**
 * The ids come from the position, from "hf-1" to "hf-6", so new faults belong at the end.
 */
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
  /** Who applies for a repair, for scrapping or for a write-off scans devices that are not in store. */
  'POST /uavMaterialApp/getYjUavMaterialCk': replacing((_asked, world, { json }, replaced) => {
    // An unknown code or a device in store is left to the replaced handler. Otherwise the scanned
    // device is added behind those already on the form, and the rows are built anew from all the
    // ids.
    const device = deviceByCode(world, json?.tdCode)
    if (!device || device.state === 'stored') return replaced()
    if (device.state === 'scrapped') return no('该设备已报废')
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
    // Repairs and scrappings share this route, so the id is tried as a repair first and then as a
    // scrapping.
    const one = repairOf(world, id) ?? scrapOf(world, id)
    return one?.accident ? yes(accidentRecord(one.positionName, one.accident)) : no('没有事故报告')
  },
  'POST /uavMaterialApp/saveRepair': save,
  'POST /uavMaterialApp/deleteRepair': remove(['0', '3']),
  // 消单: also one that no approver has decided yet
  'POST /uavMaterialApp/cancleRepair': remove(['0', '1', '3']),
  'POST /uavMaterialApp/jsMaterial': ({ id, materialId }, world) => receive(world, repairOf(world, id), [materialId]),
  'POST /uavMaterialApp/qbjsMaterial': (_asked, world, { json }) =>
    requires(json, ['id', 'modelList']) || receive(world, repairOf(world, json.id), idsIn(json.modelList)),

  'POST /uavMaterialApp/getRepairMaterial': (asked, world) => yes(records(world).filter(matching(asked)).toReversed()),
  'POST /uavMaterialApp/getMaterialBx'({ materialId }, world) {
    const device = equipment(world).devices.find(({ id }) => id === materialId)
    // For an unknown device the serial number compared is undefined, which matches no insurance,
    // so the answer is an empty list.
    return yes(insurances(world).filter(({ serialNo }) => serialNo === device?.serialNo))
  },
  'GET /uavMaterialApp/getRepairMaterialBySm'({ id }, world) {
    // The tests go from the code to the repair: "2" the code is unknown, "4" it marks an area, "3"
    // it is bound to nothing, "1" its device has no repair waiting for a result.
    if (!codeOf(id)) return { status: '2' }
    if (areaByCode(world, id)) return { status: '4' }
    const device = deviceByCode(world, id)
    if (!device) return { status: '3' }
    // Status "4" here is that of the record, not of the application: approved, and this device
    // still at "03".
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

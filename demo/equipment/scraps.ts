/*
 * Keeps the applications to scrap devices or write off lost ones, and answers the requests about
 * them. An application starts as a draft in bfSignSave, commitScrap hands it in, and writeOff
 * closes it and changes the state of its devices in the equipment store. Handlers change the array
 * and objects from scraps(world) in place, so a later list or detail shows the new status. Devices
 * are held by id only, and scrapRecord looks them up again for every answer.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import {
  type Accident,
  accidentRecord,
  type CaseAnalysis,
  caseRecord,
  filesOf,
  firstSignature,
  matching,
  nameOf,
  requires,
  signed,
  type Step,
  stepBy,
} from './papers'
import { applyNumber, deviceRecord, equipment, idsIn, rowsOf } from './stock'

addMenus('装备申请', 1320, ['报废申请', 'bfApply'], ['丢失申请', 'dsApply'])

/** An application to scrap devices, or to write off lost ones. */
export interface Scrap {
  id: string
  scrapNo: string
  /** "1" scrap, "2" loss. */
  scrapType: string
  /** "0" saved, "1" and "2" with its approvers, "3" returned, "5" passed. */
  status: string
  operatorId: string
  reason: string
  personLiable: string
  scrapDate: string
  positionName: string
  deviceIds: string[]
  filePath: string
  signUrl: string
  accident?: Accident
  caseAnalysis?: CaseAnalysis
  /**
   * Empty for a draft. Each hand-in appends a step, so an application that was returned and sent
   * again keeps its earlier ones.
   */
  steps: Step[]
}

const fall: Accident = {
  weatherCondition: '大风',
  accidentSummary: '精细化巡检时阵风突增，无人机触碰导线后坠落。',
  staffs: '陈飞、徐明',
  materialTypeName: '多旋翼无人机',
  accidentReason: '现场风速超过作业限值',
  counterMeasures: '起飞前测风，超过8米每秒停止作业',
  problem: '未携带风速仪',
  accidentPath: '/img/photo.jpg,',
}
export const scraps = part((world): Scrap[] => {
  // One serial sets the id, number, date and tower: 3 gives ez-3, SQ20260043, 2026-12-13 and
  // world.towers[3]. These numbers stay below the ones applyNumber() counts out, which start at
  // 101. The extra members are spread last so that they can replace a default, as the undefined
  // accident of the draft does.
  const of = (
    serial: number,
    scrapType: string,
    status: string,
    device: number,
    reason: string,
    more: Partial<Scrap> = {},
  ): Scrap => ({
    id: `ez-${serial}`,
    scrapNo: applyNumber(40 + serial),
    scrapType,
    status,
    operatorId: 'u-chenfei',
    reason,
    personLiable: '陈飞',
    scrapDate: `2026-12-${10 + serial} 00:00:00`,
    positionName: world.towers[serial].towerName,
    deviceIds: [`ed-${device}`],
    filePath: '',
    signUrl: firstSignature,
    accident: fall,
    steps: status === '0' ? [] : [stepBy(world, 'u-chenfei', '提交申请')],
    ...more,
  })
  return [
    of(1, '1', '1', 35, '电池鼓包，容量低于六成'),
    of(2, '1', '0', 38, '电池进水', { accident: undefined }),
    of(3, '1', '5', 34, '坠落后机臂断裂，无维修价值'),
    of(4, '2', '1', 37, '信号中断后失联，搜寻两日未果'),
    of(5, '2', '3', 40, '坠入水库', { accident: { ...fall, weatherCondition: '大风,雨' } }),
    of(6, '2', '5', 36, '山区失联'),
  ]
})
export const scrapOf = (world: World, id?: string) => scraps(world).find(scrap => scrap.id === id)

export function scrapRecord(world: World, one: Scrap) {
  // Members named here are withheld from the answer or replaced by a readable form below; a member
  // added to Scrap later goes out unchanged unless it is named here too. The devices come back
  // grouped by model: ed-35 and ed-38 in one application would make a single em-dc3 row with two
  // entries.
  const { deviceIds, steps: _, filePath, accident, caseAnalysis, operatorId, ...record } = one
  return {
    ...record,
    accidentPosition: one.positionName,
    applicantName: nameOf(world, operatorId),
    deptName: world.person(operatorId)?.office.name,
    modelList: rowsOf(world, deviceIds),
    fileList: filesOf(filePath),
    accident: accident && accidentRecord(one.positionName, accident),
    caseAnalysis: caseRecord(caseAnalysis),
  }
}
/** An application has been approved: its devices are gone. */
export function writeOff(world: World, one: Scrap) {
  one.status = '5'
  // The holder stays on the device, so whoever lists devices by holder must also look at the
  // state.
  for (const device of equipment(world).devices)
    if (one.deviceIds.includes(device.id)) device.state = one.scrapType === '1' ? 'scrapped' : 'lost'
}

const list =
  (scrapType: string): Handler =>
  (asked, world) =>
    yes(
      scraps(world)
        .filter(scrap => scrap.scrapType === scrapType && scrap.operatorId === asked.operatorId)
        .map(scrap => scrapRecord(world, scrap))
        .filter(matching(asked))
        .toReversed(),
    )
/** While its applicant has it, he can hand it in or delete it. */
const step =
  (take: (world: World, one: Scrap) => void): Handler =>
  ({ id }, world) => {
    const one = scrapOf(world, id)
    if (!one) return no('操作失败，申请单不存在')
    // Only a draft or a returned application may change; once handed in, a second commit or a
    // delete is refused here before take runs.
    if (!['0', '3'].includes(one.status)) return no('该申请单已提交，操作失败')
    take(world, one)
    return yes()
  }

export const answers: Answers = {
  'POST /uavMaterialApp/getBfOrder': list('1'),
  'POST /uavMaterialApp/getDsOrder': list('2'),
  'POST /uavMaterialApp/getScrapDetail'({ scrapId }, world) {
    const one = scrapOf(world, scrapId)
    return one ? yes(scrapRecord(world, one)) : no('申请单不存在')
  },
  'POST /uavMaterialApp/commitScrap': step((world, one) => {
    one.status = '1'
    one.steps.push(stepBy(world, one.operatorId, '提交申请'))
  }),
  'POST /uavMaterialApp/deleteScrap': step((world, one) => scraps(world).splice(scraps(world).indexOf(one), 1)),
  /** The devices that a user holds. */
  'POST /uavMaterialApp/getMatCode': ({ userId }, world) =>
    yes(
      rowsOf(
        world,
        equipment(world)
          .devices.filter(device => device.state === 'issued' && device.holder === userId)
          .map(device => device.id),
      ),
    ),
  'POST /uavMaterialApp/choseMaterial'({ id }, world) {
    const device = equipment(world).devices.find(one => one.id === id)
    return device ? yes(deviceRecord(world, device)) : no('设备不存在')
  },
  'POST /uavMaterialApp/bfSignSave'(_asked, world, { json }) {
    const lacking = requires(json, [
      'scrapType',
      'scrapNo',
      'saveType',
      'applicant',
      'modelList',
      'accident',
      'signUrl',
    ])
    if (lacking) return lacking
    // The client sends the number, so saving the same form twice is caught by it.
    if (scraps(world).some(scrap => scrap.scrapNo === json.scrapNo)) return no('该申请单已保存')
    if (!idsIn(json.modelList).length) return no('申请单没有设备')
    // Saving leaves a draft without steps; commitScrap must follow to hand it in. An empty
    // positionName falls back to the name of the tower in accidentPosition, and to an empty string
    // if there is no such tower.
    const one: Scrap = {
      id: world.newId(),
      scrapNo: json.scrapNo,
      scrapType: json.scrapType,
      status: '0',
      operatorId: json.applicant,
      reason: json.reason ?? '',
      personLiable: json.personLiable ?? '',
      scrapDate: json.scDate ?? '',
      positionName: json.positionName || (world.tower(json.accidentPosition)?.towerName ?? ''),
      deviceIds: idsIn(json.modelList),
      filePath: json.filePath ?? '',
      signUrl: signed(world, json.signUrl),
      accident: json.accident,
      steps: [],
    }
    scraps(world).push(one)
    return yes(scrapRecord(world, one))
  },
}

/*
 * Handles requisitions for devices and for consumables with one set of handlers, told apart by
 * orderFlag. A requisition is saved as a draft or signed and submitted to its approver, and can be
 * changed only while it is kept or returned. All of them live in one list per world, which the
 * handlers change in place, so an object found through requisitionOf is the stored one. Screens
 * get the form made by requisitionRecord, and the grouped form in which models are entered is
 * flattened on saving and rebuilt for applying again.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { firstSignature, matching, nameOf, requires, signed, type Step, stamp, stepBy } from './papers'
import { applyNumber, modelOf } from './stock'

addMenus('装备申请', 1310, ['领用申请', 'reqApply'])

export interface Wanted {
  /**
   * The id of the model, not of a single device; which devices are handed out is not settled here.
   */
  id: string
  materialName: string
  typeName: string
  typeId: string
  /**
   * Samples hold a number, while a request may bring text, so convert it before doing sums.
   */
  materialNum: number | string
  /** What the approver has granted. */
  approvalNum?: number | string
}
export interface Requisition {
  id: string
  applyNo: string
  /** "1" for devices, "2" for consumables. */
  orderFlag: string
  /** "0" kept, "1" with its approver, "3" returned, "5" to be issued, "7" issued. */
  status: string
  operatorId: string
  reason: string
  /**
   * The samples set this and overDate only for devices; consumables go without them.
   */
  applyType?: string
  overDate?: string
  lyDate: string
  remarks?: string
  /**
   * Empty until the first submission; saving a returned requisition as a draft keeps the former
   * path.
   */
  signPath?: string
  models: Wanted[]
  steps: Step[]
}
/**
 * The id must be in the stock's models. The spread makes a new object, so a granted number added
 * later does not end up in the shared model.
 */
const wanted = (id: string, materialNum: number): Wanted => ({ ...modelOf(id)!, materialNum })

export const requisitions = part((world): Requisition[] => {
  // Each sample lies 31 hours further back than the one before: serial 1 is 31 hours old, serial 8
  // is 248. The "sv" locale writes the date as year-month-day with the time, the same layout as
  // stamp.
  const of = (serial: number, orderFlag: string, status: string, reason: string, models: Wanted[]): Requisition => ({
    id: `er-${serial}`,
    applyNo: applyNumber(serial),
    orderFlag,
    status,
    operatorId: 'u-chenfei',
    reason,
    applyType: orderFlag === '1' ? '1' : undefined,
    overDate: orderFlag === '1' ? '2027-03-31' : undefined,
    lyDate: new Date(Date.now() - serial * 31 * 3_600_000).toLocaleString('sv'),
    signPath: status === '0' ? undefined : firstSignature,
    models,
    steps: status === '0' ? [] : [stepBy(world, 'u-chenfei', '提交申请')],
  })
  // Used for the first sample, where each wanted number is also granted in full: 1 and 2.
  const device = [wanted('em-fx3', 1), wanted('em-dc3', 2)]
  return [
    of(
      1,
      '1',
      '5',
      '220kV泉东线精细化巡检',
      device.map(one => ({ ...one, approvalNum: one.materialNum })),
    ),
    of(2, '2', '1', '更换磨损的桨叶', [wanted('em-jy', 8)]),
    of(3, '1', '1', '通道普查', [wanted('em-gy5', 1)]),
    of(4, '1', '0', '新飞手培训', [wanted('em-fx2', 1)]),
    of(5, '2', '5', '存储卡补充', [{ ...wanted('em-sd', 4), approvalNum: 4 }]),
    of(6, '1', '7', '500kV泰泉I线巡检', [{ ...wanted('em-fx3', 1), approvalNum: 1 }]),
    of(7, '1', '7', '备用电池', [{ ...wanted('em-dc3', 1), approvalNum: 1 }]),
    of(8, '2', '7', '更换桨叶', [{ ...wanted('em-jy', 4), approvalNum: 4 }]),
  ]
})
export const requisitionOf = (world: World, id?: string) =>
  requisitions(world).find(requisition => requisition.id === id)

/** As a list and a detail show it. */
export function requisitionRecord(world: World, { models, operatorId, steps: _, ...one }: Requisition) {
  const person = world.person(operatorId)
  return { ...one, applicant: nameOf(world, operatorId), applyDept: person?.office.name, modelList: models }
}
/**
 * Filtering gives a new array, so the stored order is not touched; the latest requisition comes
 * first.
 */
const ofApplicant = ({ operatorId }: Record<string, string>, world: World) =>
  requisitions(world)
    .filter(requisition => requisition.operatorId === operatorId)
    .toReversed()

const list: Handler = (asked, world) =>
  yes(
    ofApplicant(asked, world)
      .filter(matching(asked))
      .map(one => requisitionRecord(world, one)),
  )
/**
 * The flag is fixed for each route, so a requisition for consumables cannot be opened as one for
 * devices. An unknown id fails the same test.
 */
const detail =
  (orderFlag: string): Handler =>
  ({ id }, world, { origin }) => {
    const one = requisitionOf(world, id)
    if (one?.orderFlag !== orderFlag) return no('申请单不存在')
    return yes({ ...requisitionRecord(world, one), currentUrl: `${origin}/static` })
  }

/** A new requisition, or a kept one that is changed; it goes to its approver when it is signed and submitted. */
const save =
  (orderFlag: string): Handler =>
  (_asked, world, { json, user }) => {
    // The number is tried as well as the id, so a form sent again with the same number changes its
    // draft instead of storing a second one.
    const old = requisitions(world).find(
      requisition => requisition.id === json?.id || requisition.applyNo === json?.applyNo,
    )
    const lacking = requires(json, ['saveType', 'operatorId', 'matList', ...(old ? [] : ['applyNo', 'lyDate'])])
    if (lacking) return lacking
    if (old && !['0', '3'].includes(old.status)) return no('该申请单已提交，不能修改')
    const submitted = String(json.saveType) === '1'
    if (submitted && !json.signUrl) return no('请先签名')
    // The models arrive in groups by type; groups of two and one become a single list of three.
    const models: Wanted[] = json.matList.flatMap((group: { modelList: Wanted[] }) => group.modelList)
    if (!models.length) return no('申请单没有明细')
    // The order of the members decides: old overrides the fresh id and the empty steps, and the
    // lines after it override old. A value missing from the request falls back to the old one, but
    // the models are always replaced. Saving a returned requisition without submitting takes it
    // back to "0".
    const one: Requisition = {
      id: world.newId(),
      steps: [],
      ...old,
      orderFlag,
      applyNo: old?.applyNo ?? json.applyNo,
      operatorId: json.operatorId,
      reason: json.reason ?? old?.reason ?? '',
      applyType: json.applyType ?? old?.applyType,
      overDate: json.overDate ?? old?.overDate,
      lyDate: json.lyDate ?? old?.lyDate ?? stamp(),
      status: submitted ? '1' : '0',
      signPath: submitted ? signed(world, json.signUrl) : old?.signPath,
      models,
    }
    // For an old requisition this is the same steps array, so earlier entries stay in front of the
    // new one.
    if (submitted) one.steps.push(stepBy(world, user?.id, '提交申请'))
    // Copying into the stored object keeps its place in the list and the references others hold to
    // it.
    if (old) Object.assign(old, one)
    else requisitions(world).push(one)
    return yes(requisitionRecord(world, one))
  }
const remove: Handler = ({ id }, world) => {
  const all = requisitions(world)
  const at = all.findIndex(one => one.id === id)
  if (at < 0) return no('操作失败，申请单不存在')
  // Only issued requisitions are protected, since something has already left the store for them;
  // an approved one can still be deleted.
  if (all[at].status === '7') return no('已出库的申请单不能删除，操作失败')
  all.splice(at, 1)
  return yes()
}
const cancel: Handler = ({ id }, world) => {
  const one = requisitionOf(world, id)
  if (!one || !['0', '1', '3'].includes(one.status)) return no('该申请单已审批，不能撤回')
  // Cancelling does two things: a submitted requisition goes back to being a draft, while a draft
  // or a returned one is removed. Cancelling twice therefore deletes it.
  if (one.status === '1') one.status = '0'
  else requisitions(world).splice(requisitions(world).indexOf(one), 1)
  return yes()
}

export const answers: Answers = {
  'POST /uavMaterialApp/getApplyOrder': list,
  'POST /uavMaterialApp/getApplyOrderPage': list,
  'POST /uavMaterialApp/getApplyNo': () => ({ status: '0', params: applyNumber() }),
  'POST /uavMaterialApp/getApplyDeatil': detail('1'),
  'POST /uavMaterialApp/getHcApplyDeatil': detail('2'),
  'POST /uavMaterialApp/hcApplyAgainDetail'({ id }, world) {
    const one = requisitionOf(world, id)
    if (!one) return no('申请单不存在')
    const { modelList, ...record } = requisitionRecord(world, one)
    // The set keeps the order of first appearance: models of types A, B, A give the groups A with
    // two models and B with one. No group can be empty, so reading ofType[0] holds.
    const types = [...new Set(modelList.map(model => model.typeId))]
    const matVoList = types.map(typeId => {
      const ofType = modelList.filter(model => model.typeId === typeId)
      return { typeId, typeName: ofType[0].typeName, modelList: ofType }
    })
    return yes({ ...record, matVoList })
  },
  'POST /uavMaterialApp/saveApply': save('1'),
  'POST /uavMaterialApp/saveHcApply': save('2'),
  'POST /uavMaterialApp/deleteApply': remove,
  'POST /uavMaterialApp/deleteHcApply': remove,
  'POST /uavMaterialApp/cancleApply': cancel,
  'POST /uavMaterialApp/cancleHcApply': cancel,
  'POST /uavMaterialApp/getModeCtMat': () =>
    yes([
      {
        typeId: 'set-1',
        typeName: '巡检套装',
        packageName: '精细化巡检套装',
        modelList: [wanted('em-fx3', 1), wanted('em-dc3', 4), wanted('em-yt2', 1)],
      },
      {
        typeId: 'set-2',
        typeName: '巡检套装',
        packageName: '通道普查套装',
        modelList: [wanted('em-gy5', 1)],
      },
    ]),
}

/*
 * Serves requisitions of the older kind, which are written, decided once and then handed to the
 * store. Until approval a requisition lives only in `written`; approval puts a copy with the same
 * id into the requisitions of `stock`. From then on that copy supplies the lines and the state of
 * issue, and its presence blocks further saving. Ordinary, ticket and urgent requisitions share
 * `save` and differ in the extra fields they bring.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { dayOf } from './flow'
import { entrusted } from './holdings'
import { type AppliedLine, lineOf, takenLines } from './requisitions'
import { amountOf, areas, inStore, stock } from './stock'

addMenus('旧版物资', 1270, ['领用单管理', 'lygl'], ['工作票领用', 'lyWorkGl'], ['应急调度', 'lyUrgentGl'])
// the crews write them
addMenus('物资申请', 1203, ['应急调度', 'lyUrgentGl'])

/** A requisition of the first generation: the head of the department decides it alone. */
interface Written {
  id: string
  materialCode: string
  applicant: string
  applyTime: number
  dzStatus: string
  rootName?: string
  /** What the ticket of a requisition is for. */
  remark?: string
  lines: AppliedLine[]
  applicationUnit?: { id: string; name: string }
  warehouseAreaName?: string
  urgent?: { lineId?: string; reason?: string }
  /**
   * Undefined until decided; '01' means approved and any other value returned.
   */
  sResult?: string
  sResultRemark?: string
}
/**
 * The one user whose decision is accepted, and who sees the requisitions of all applicants in the
 * list.
 */
const approver = 'u-sunhao'
const units = [
  { id: 'wldw-1', name: '岱东送变电工程公司' },
  { id: 'wldw-2', name: '泉城电力安装公司' },
]
const tickets = [
  { id: 'gzp-1', name: '第一种工作票 2026-031', remarksFlow: '泉东线停电更换绝缘子' },
  { id: 'gzp-2', name: '第二种工作票 2026-044', remarksFlow: '泰泉I线补装螺栓' },
]
/**
 * One sample of each kind: the first names an outside unit, the second has no `rootName` but the
 * remark of a ticket, and the third is urgent.
 */
const written = part((world): Written[] =>
  ['泰泉I线通道施工配合', undefined, '大风后线夹抢修'].map((rootName, at) => ({
    id: `lyo-${at + 1}`,
    materialCode: `LYLS2026020${at + 1}`,
    applicant: 'u-zhaolei',
    applyTime: Date.now(),
    dzStatus: `0${at + 1}`,
    rootName,
    remark: rootName ? undefined : tickets[1].remarksFlow,
    warehouseAreaName: 'area-1',
    applicationUnit: at ? undefined : units[0],
    urgent: at === 2 ? { reason: rootName, lineId: world.lines[0].id } : undefined,
    lines: [{ id: `lyo-${at + 1}-1`, mId: ['wz-insulator', 'wz-bolts', 'wz-clamp'][at], rNum: 2 }],
  })),
)
const byId = (world: World, id?: string) => written(world).find(one => one.id === id)
/**
 * Finds nothing before approval, which is how the functions below tell the two stages apart.
 */
const inStock = (world: World, id?: string) => stock(world).requisitions.find(requisition => requisition.id === id)

/**
 * Leaves out the lines and reduces `urgent` to an id. The state of issue wins over the decision,
 * because an approved requisition is in stock and also has an `sResult`; the text for a returned
 * one is used only when there is no stock copy.
 */
function rowOf(world: World, { lines: _, urgent, ...one }: Written) {
  const provideStatus = inStock(world, one.id)?.provideStatus
  const decision = one.sResult ? '已退回' : '待审核'
  const issue = provideStatus === '03' ? '已发放' : '待发放'
  const currentStatusStr = provideStatus ? issue : decision
  const applicantName = world.person(one.applicant)!.empName
  return {
    ...one,
    applyTime: dayOf(one.applyTime),
    applicantName,
    provideStatus,
    currentStatusStr,
    urgentId: urgent && one.id,
  }
}
/** A requisition as the list has it. */
export const writtenRow = (world: World, id: string) => rowOf(world, byId(world, id)!)
/**
 * Writes a new requisition or overwrites an old one, keeping its id and code. Once it is in stock
 * the answer is status '2' and nothing changes, since the store works from its own copy.
 */
function save(world: World, record: Partial<Written>, sent: AppliedLine[], more: Partial<Written>) {
  if (inStock(world, record.id)) return { status: '2' }
  const old = byId(world, record.id)
  const id = old?.id ?? world.newId()
  // The id must be settled before this, as the lines are made with it.
  const lines = takenLines(id, sent)
  if (!lines || !world.person(record.applicant ?? '')) return no('申请内容不完整', '1')
  // Continues the numbers of the samples: with three requisitions written, 201 + 3 gives 204,
  // padded to '0204'.
  const materialCode = old?.materialCode ?? `LYLS2026${String(201 + written(world).length).padStart(4, '0')}`
  // Later keys win, so `more` overrides what was sent, and neither can replace the id, code or
  // lines. The explicit undefined values matter: `Object.assign` copies them, which clears an
  // earlier decision and lets a returned requisition be decided again.
  const saved = {
    ...record,
    ...more,
    id,
    materialCode,
    lines,
    applyTime: Date.now(),
    sResult: undefined,
    sResultRemark: undefined,
  } as Written
  if (old) Object.assign(old, saved)
  else written(world).unshift(saved)
  return yes()
}
/**
 * The stock copy is preferred, with `pNum` as the sum of its plans, so 1 and 2 give 3. Before
 * approval the lines come as they were written.
 */
const linesOf = (world: World, id: string): AppliedLine[] | undefined =>
  inStock(world, id)?.lines.map(({ plans, ...line }) => ({
    ...line,
    pNum: plans.reduce((sum, plan) => sum + plan.pNum, 0),
  })) ?? byId(world, id)?.lines

export const answers: Answers = {
  'GET /Material/getlylb'({ applicant, approver: asker, currentPage, pageNum }, world) {
    // Without an `applicant` in the request nothing is filtered out.
    const rows = written(world).filter(one => !applicant || one.applicant === applicant || asker === approver)
    // Pages count from 1 and `pageNum` is their size: page 2 of size 10 is rows 10 to 19, counted
    // from 0.
    return yes(rows.slice((+currentPage - 1) * +pageNum, +currentPage * +pageNum).map(row => rowOf(world, row)))
  },
  'GET /Material/findMaterialByrId'({ rId }, world) {
    const lines = linesOf(world, rId)
    return lines ? yes(lines.map(lineOf)) : { status: '1' }
  },
  'GET /Material/findWldwList': () => yes(units),
  'POST /Material/saveLySq': (
    _asked,
    world,
    { json: { materialLyRequisition: record, materialRequisitionInfoList, materialUrgentRequisition: urgent } },
  ) => save(world, record, materialRequisitionInfoList, { urgent, rootName: urgent?.reason ?? record.rootName }),
  'POST /Material/updateWtLeader'({ id, wtLeader }, world) {
    if (!byId(world, id) || !world.person(wtLeader)) return no('委托失败', '1')
    // Kept by requisition id, so entrusting it again replaces the earlier person.
    entrusted(world).set(id, wtLeader)
    return { status: '0', flag: '委托成功' }
  },

  'GET /Material/infoMDetail'({ sId, rInfoId }, world) {
    const line = linesOf(world, sId)?.find(one => one.id === rInfoId)
    if (!line) return { status: '1' }
    const plans = inStock(world, sId)?.lines.find(one => one.id === rInfoId)?.plans
    // An area is listed if it has stock or a planned amount; the empty array drops the rest. An
    // area that has run out therefore still shows what was planned from it.
    const mrList = areas.flatMap(({ id: mAreaId, name: mArea }) => {
      const nowNums = amountOf(inStore(world, line.mId, mAreaId))
      const pNums = plans?.find(plan => plan.wId === mAreaId)?.pNum
      return nowNums || pNums ? { materialRkRecord: { wzId: line.mId, mAreaId, mArea, nowNums }, pNums } : []
    })
    return yes({ info: [lineOf(line)], mrList })
  },
  'POST /Material/saveLySh'(_asked, world, { json }) {
    const one = byId(world, json.id)
    // A decision is final until the applicant saves again, because `save` clears `sResult`.
    if (!one || one.sResult || json.approver !== approver || !json.approveSignPath) return no('该申请单不能审核', '1')
    Object.assign(one, { sResult: json.sResult, sResultRemark: json.sResultRemark })
    // A returned requisition stops here and never reaches the stock, so it can still be changed.
    if (one.sResult !== '01') return yes()
    // The grants arrive as one flat list for the whole requisition and are regrouped by line
    // below. A line without a grant gets an empty `plans`.
    const granted: { rInfoId: string; mAreaId: string; pNums: number }[] = json.mrListSaveData
    const lines = one.lines.map(line => ({
      ...line,
      plans: granted
        .filter(plan => plan.rInfoId === line.id)
        .map(({ mAreaId: wId, pNums: pNum }) => ({ maaId: `maa-${line.id}-${wId}`, wId, pNum })),
    }))
    // The defaults are read from left to right: a missing `remark` becomes empty text, and a
    // missing `rootName` then takes the remark. This is how a ticket requisition gets its title.
    const { id, materialCode, remark = '', rootName = remark, applicant, applyTime } = one
    stock(world).requisitions.unshift({ id, materialCode, rootName, applicant, applyTime, lines, provideStatus: '01' })
    return yes()
  },
  /** Ends a requisition of which only a part was issued: the rest will not be. */
  'GET /Material/closeRequisition'({ id, userId }, world) {
    const one = inStock(world, id)
    if (!one || !userId) return { status: '1' }
    one.provideStatus = '03'
    // An existing `signStatus` is kept. Otherwise '02' is set only if something was issued, as
    // there is nothing to sign for when nothing left the store.
    one.signStatus ??= stock(world).issues.some(issue => issue.rId === id) ? '02' : undefined
    return yes(true)
  },

  'GET /Material/findGzpList': () => yes(tickets.map(({ id, name }) => ({ id, name }))),
  'GET /Material/selectGzp': ({ id }) => yes(tickets.find(ticket => ticket.id === id)),
  'POST /Material/saveLyWorkSq': (
    _asked,
    world,
    { json: { materialLyRequisition: record, materialRequisitionInfoList, materialWorkRequisition: work } },
  ) => (work.wId && work.phoneNum ? save(world, record, materialRequisitionInfoList, {}) : { status: '-1' }),
  'POST /Material/getUrgentRequisitionData'({ id }, world) {
    // An unknown id still gets an answer, with an empty requisition and the list of lines to
    // choose from.
    const one = byId(world, id)
    return yes({
      materialLyRequisition: one ? rowOf(world, one) : {},
      materialUrgentRequisition: one && { ...one.urgent, id },
      dictMap: {},
      lineList: world.lines.map(({ id, name }) => ({ id, name })),
      realList: [],
    })
  },
}

/*
 * Keeps the purchase receipts and how much of each line has come into store. A receipt's state is
 * not stored but worked out from its lines by `stateOf`, so whoever raises `pNum` also moves the
 * state. That happens here for sub-materials, and in the inbound code through `receiptLine`. A
 * receipt can be rewritten only until the first of its goods has arrived.
 */
import { type Answers, no, page, yes } from '../answers'
import { part, type World } from '../world'
import { materialOf, unitOf } from './stock'

/**
 * `applyTime` is a date as year-month-day text, which the list filters compare as text. The state
 * has no field here.
 */
interface Receipt {
  id: string
  mCode: string
  applicantId: string
  applyTime: string
  remark: string
  /** `rNum` are applied for, `pNum` in store. */
  lines: { mId: string; rNum: number; pNum: number }[]
}
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv')

/** The purchase receipts, the newest first. */
export const receipts = part((): Receipt[] => [
  {
    id: 'rk-1',
    mCode: 'CG20260002',
    applicantId: 'u-sunhao',
    applyTime: daysAgo(1),
    remark: '春检备品',
    lines: [
      { mId: 'wz-clamp', rNum: 2, pNum: 0 },
      { mId: 'wz-insulator', rNum: 3, pNum: 0 },
      { mId: 'wz-bolts', rNum: 70, pNum: 0 },
    ],
  },
  {
    id: 'rk-0',
    mCode: 'CG20260001',
    applicantId: 'u-sunhao',
    applyTime: daysAgo(30),
    remark: '安全工器具补充',
    lines: [{ mId: 'wz-belt', rNum: 5, pNum: 5 }],
  },
])
const receiptOf = (world: World, id?: string) => receipts(world).find(receipt => receipt.id === id)
/**
 * Gives undefined if the receipt or the material is not found. An inbound then has no limit, while
 * `saveSubMaterial` refuses.
 */
export const receiptLine = (world: World, id?: string, mId?: string) =>
  receiptOf(world, id)?.lines.find(line => line.mId === mId)

function stateOf({ lines }: Receipt) {
  // Lines of 2/2 and 3/3 give "03", 2/2 and 0/3 give "02", and only zeros give "01". A receipt
  // without lines would count as complete, but `saveRkSq` accepts none.
  if (lines.every(line => line.pNum >= line.rNum)) return { pFlag: '03', rootName: '已入库' }
  return lines.some(line => line.pNum) ? { pFlag: '02', rootName: '部分入库' } : { pFlag: '01', rootName: '待入库' }
}
const linesOf = (receipt?: Receipt) =>
  (receipt?.lines ?? []).map(line => {
    const materialInfo = materialOf(line.mId)!
    const { typeName, materialName, specification } = materialInfo
    return { ...line, rId: receipt!.id, typeName, materialName, specification, materialInfo }
  })
/**
 * Counted from the list and not reserved: the two receipts at the start give "CG20260003", and the
 * number moves on once a new receipt is stored.
 */
const nextNumber = (world: World) => `CG2026${String(receipts(world).length + 1).padStart(4, '0')}`

export const answers: Answers = {
  'POST /MeterialCKrecord/getCgrkList'(asked, world) {
    // `pFlag` is a list of quoted states such as "'01','02'". Left empty it contains none of them,
    // so the page has no rows.
    const { pFlag = '', rootName = '', cgLeaderName = '', startDate, endDate } = asked
    const rows = receipts(world)
      .map(({ lines, ...head }) => ({
        ...head,
        ...stateOf({ lines, ...head }),
        cgLeaderName: world.person(head.applicantId)!.empName,
      }))
      .filter(one => pFlag.includes(`'${one.pFlag}'`))
      .filter(one => one.rootName.includes(rootName) && one.cgLeaderName.includes(cgLeaderName))
      .filter(one => (!startDate || one.applyTime >= startDate) && (!endDate || one.applyTime <= endDate))
    return page(rows, asked.pageNo, asked.pageSize)
  },
  'POST /MeterialCKrecord/getrkApplicationFormDetail': ({ rId, pageNo, pageSize }, world) =>
    page(linesOf(receiptOf(world, rId)), pageNo, pageSize),

  'GET /Material/getRkSqInfo'({ applicantId, id }, world) {
    const receipt = receiptOf(world, id)
    if (id && !receipt) return { status: '1' }
    // A stored receipt keeps its own applicant. The asked one is used only for a new form, which
    // gets the next number and no lines.
    const applicant = { name: world.person(receipt?.applicantId ?? applicantId)?.empName }
    return yes({
      materialRkRequisition: { mCode: receipt?.mCode ?? nextNumber(world), applicant },
      materialRkRequisitionInfoList: linesOf(receipt),
    })
  },
  'POST /Material/saveRkSq'(_asked, world, { json }) {
    const { id, mCode, applicantId, applyTime, remark } = json.materialRkRequisition
    const given: Receipt['lines'] = json.materialRkRequisitionInfoList
    // `pNum` starts at 0 whatever the request says, since only an inbound may raise it.
    const lines = given.map(({ mId, rNum }) => ({ mId, rNum: Number(rNum), pNum: 0 }))
    // A quantity that is no number becomes NaN and fails the comparison, and an empty list gives
    // 0, so both are refused.
    const whole = lines.length && lines.every(line => materialOf(line.mId) && line.rNum >= 1)
    if (!whole || !mCode || !applyTime || !world.person(applicantId)) return { status: '-1' }
    const stored = receiptOf(world, id)
    // Saving replaces the lines and sets `pNum` back to 0. After a first inbound that would lose
    // what has arrived, so only state "01" may be changed.
    if (stored && stateOf(stored).pFlag !== '01') return { status: '2' }
    // The number and the applicant of a stored receipt stay as they were. A new one goes to the
    // front to keep the newest first.
    if (stored) Object.assign(stored, { applyTime, remark, lines })
    else receipts(world).unshift({ id: world.newId(), mCode, applicantId, applyTime, remark, lines })
    return yes()
  },

  'POST /Material/saveSubMaterial'({ wzId, sId, mCId, sMNum, operater }, world) {
    const [line, unit, count] = [receiptLine(world, sId, wzId), unitOf(world, mCId), Number(sMNum)]
    // With `rNum` 70 and `pNum` 30, 40 more fit and 41 do not.
    const fits = line && count >= 1 && line.pNum + count <= line.rNum
    if (!fits || !operater || unit?.materialId !== wzId) return no('参数错误', '1')
    // The unit's stock and the receipt line rise by the same count, after all checks, so the two
    // stay in step.
    unit.subKcNum += count
    line.pNum += count
    return yes(true)
  },
}

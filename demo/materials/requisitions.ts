/*
 * Answers the requests by which a material requisition is listed, filled in, saved, decided,
 * withdrawn, deleted and extended, together with the stock queries about a material. The
 * requisitions live in one world part, `applied`, where new ones go to the front and each carries
 * its own flow of decisions. A save makes a paper or replaces a returned one; a decision moves its
 * flow. The decision that brings it to status `02` copies it into the store's requisitions, and
 * from then on the two records are separate.
 */
import { type Answers, no, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import {
  dayOf,
  decide,
  newFlow,
  type Paper,
  remove,
  resubmission,
  standing,
  statusList,
  tabPage,
  withdraw,
} from './flow'
import { amountOf, inStore, materialOf, placeOf, stock } from './stock'

addMenus('物资申请', 1200, ['领用申请', 'lyglTwoList'])
addMenus('物资审批', 1250, ['领用审批', 'lyglTwoList'])

/**
 * `rNum` is what was applied for, `pNum` what a decision granted. A line that `takenLines` has
 * just made has no `pNum`; `handToStore` then takes `rNum`.
 */
export interface AppliedLine {
  id: string
  mId: string
  rNum: number
  pNum?: number
}
/** A requisition of the workflow. Once it has passed, the store has it among its own, under the same id. */
interface Applied extends Paper {
  materialCode: string
  /**
   * Holds the id of an area, such as `area-1`: `inStore` compares it with the `mwaId` of a shelf.
   */
  warehouseAreaName: string
  lines: AppliedLine[]
  rootName: string
  mApplyType?: string
  useType: string
  planReturnTime?: string
  applicantSignPath?: string
  applicantSignRemark?: string
  /** The number of its application for an extension. */
  delay?: string
}
const [head, manager] = ['u-sunhao', 'u-liuyang']
const applied = part((world): Applied[] => {
  const papers = (
    [
      ['wz-damper', '泰泉I线补装防振锤'],
      ['wz-clamp', '泰泉I线更换线夹试装'],
      ['wz-bolts', '泰泉I线螺栓紧固'],
    ] as const
  ).map(([mId, rootName], at) => ({
    id: `lyt-${at + 1}`,
    materialCode: `LYLS2026010${at + 1}`,
    applicant: 'u-zhaolei',
    applyTime: Date.now() - at * 86_400_000,
    warehouseAreaName: 'area-1',
    mApplyType: 'type-1',
    useType: '01',
    planReturnTime: dayOf(Date.now() + (7 - at) * 86_400_000),
    rootName,
    lines: [{ id: `lyt-${at + 1}-1`, mId, rNum: 2 }],
    flow: newFlow(),
  }))
  // The first paper stays undecided, the second is passed by head and manager in turn, and the
  // third is rejected with a remark.
  const [, passed, returned] = papers
  decide(world, passed, head, '通过', '', '/2.png')
  decide(world, passed, manager, '通过')
  decide(world, returned, head, '驳回', '请在领用事由中写明杆塔号', '/2.png')
  return papers
})
const byId = (world: World, id?: string) => applied(world).find(one => one.id === id)

/**
 * The material must be in the catalogue, or the destructuring throws; `takenLines` lets only such
 * lines through.
 */
export function lineOf(line: AppliedLine) {
  const { materialName: infoName, specification, materialDw } = materialOf(line.mId)!
  return { ...line, infoName, specification, materialDw }
}
/** The lines of a save; nothing when there are none, or one is not sound. */
export function takenLines(id: string, sent: { mId: string; rNum: unknown }[] = []) {
  // Line ids come from the position, so a paper saved again numbers its lines from 1 again. A
  // count sent as text is accepted: "3" becomes 3, while "1.5" or "x" fails the check below and
  // with it the whole save.
  const lines = sent.map(({ mId, rNum }, at): AppliedLine => ({ id: `${id}-${at + 1}`, mId, rNum: Number(rNum) }))
  return lines.length && lines.every(line => materialOf(line.mId) && Number.isInteger(line.rNum) && line.rNum > 0)
    ? lines
    : undefined
}
/**
 * `standing` has to be spread after `one`: the list searches `applyTime` as text, while the paper
 * itself holds a number. Lines and history are blanked here because the form sends them as
 * `infoList` and `histoicFlowList`.
 */
const headOf = (world: World, one: Applied) => ({
  ...one,
  lines: undefined,
  flow: undefined,
  ...standing(world, one),
  backFlag: '0',
})
/**
 * A box of 50 bolts gives "1", a single clamp "0". An unknown id would throw, so callers look the
 * material up first.
 */
const isZiFlag = (mId: string) => (materialOf(mId)!.materialNum > 1 ? '1' : '0')

function handToStore(
  world: World,
  { id, materialCode, rootName, applicant, applyTime, warehouseAreaName: wId, lines }: Applied,
) {
  // Each line gets one plan, drawn from the area of the paper. Inside this callback `id` is that
  // of the line, not of the requisition, which keeps each `maaId` distinct; `issuedOf` sums the
  // issues by it. With 2 applied for and 1 granted, issuing 1 meets the plan.
  const planned = lines.map(({ id, mId, rNum, pNum = rNum }) => ({
    id,
    mId,
    rNum,
    plans: [{ maaId: `maa-${id}`, wId, pNum }],
  }))
  stock(world).requisitions.unshift({
    id,
    materialCode,
    rootName,
    applicant,
    applyTime,
    lines: planned,
    provideStatus: '01',
  })
}

export const answers: Answers = {
  'POST /MaterialTwo/getMaterialMenu': replacing(({ guessFlag }, world, _call, replaced) => {
    const { t } = replaced() as { t: object }
    const aplyUserList = world.people.map(({ id, empName: name }) => ({ id, name }))
    return yes(guessFlag ? { ...t, aplyUserList, statusList } : t)
  }),
  'POST /MaterialTwo/listTwoApp'(asked, world, { user }) {
    const matching = applied(world).filter(one => {
      const head = headOf(world, one)
      const members = {
        ...head,
        applyUserName: head.applicantName,
        officeid: world.person(one.applicant)!.office.id,
        applyType: one.mApplyType,
        typeFlag: one.useType,
        applyTimeStr: head.applyTime,
      }
      const keys = [
        'materialCode',
        'currentStatus',
        'rootName',
        'applicant',
        'applyUserName',
        'officeid',
        'applyType',
        'typeFlag',
        'applyTimeStr',
      ] as const
      // Each criterion matches as a part of the text, and an absent one counts as empty text,
      // which every member contains, so it does not narrow the list.
      return !asked.applicationUnitId && keys.every(key => (members[key] ?? '').includes(asked[key] ?? ''))
    })
    return tabPage(matching, asked, user!.id, one => headOf(world, one))
  },
  'POST /MaterialTwo/formTwoApp'({ id }, world) {
    // Without an id a blank form is asked for, and only a number is proposed: with 3 requisitions
    // it is 101 + 3, so `LYLS20260104`. Nothing is stored until the save sends the number back.
    if (!id)
      return yes({
        materialLyRequisition: { materialCode: `LYLS2026${String(101 + applied(world).length).padStart(4, '0')}` },
      })
    const one = byId(world, id)
    if (!one) return { status: '1' }
    return yes({
      materialLyRequisition: headOf(world, one),
      infoList: one.lines.map(lineOf),
      histoicFlowList: one.flow.history,
      guessFlag: '1',
    })
  },
  'POST /MaterialTwo/saveApplyTwoApp'(_asked, world, { json }) {
    const { materialLyRequisition: record, materialRequisitionInfoList } = json
    const old = byId(world, record.id)
    // A stored paper can be saved over only in status `03`. An id that finds nothing is taken as a
    // new application and gets a fresh id.
    if (old && old.flow.currentStatus !== '03') return { status: '2' }
    const id = old?.id ?? world.newId()
    const lines = takenLines(id, materialRequisitionInfoList)
    if (!lines || !record.warehouseAreaName || !record.applicantSignPath) return { status: '1', t: '申请内容不完整' }
    const answered = old && resubmission(world, old.applicant, record.applicantSignRemark)
    // The flow starts anew, but the earlier history is kept, followed by the applicant's answer if
    // `resubmission` gives one.
    const flow = { ...newFlow(), history: [...(old?.flow.history ?? []), ...(answered ? [answered] : [])] }
    // What is computed here stands after `...record`, so it wins over members of the same name
    // that were sent. The form sends a bare date, which becomes eight in the morning local time.
    const saved = { ...record, id, lines, applyTime: new Date(`${record.applyTime}T08:00`).getTime(), flow }
    // Changed in place, a returned paper keeps its position in the list and any member that the
    // form did not send.
    if (old) Object.assign(old, saved)
    else applied(world).unshift(saved)
    return yes()
  },
  'POST /MaterialTwo/saveTwoApp'(
    { id, comment, infoFlowRemark, infoFlowImagePath, materialRequisitionInfoListStr },
    world,
    { user },
  ) {
    const one = byId(world, id)
    if (!one) return { status: '-1' }
    const granted: { id: string; pNum?: string }[] = JSON.parse(materialRequisitionInfoListStr)
    // A line that the approver did not mention is granted as applied for. The paper itself is not
    // touched yet, since the decision may still be refused.
    const lines = one.lines.map(line => ({
      ...line,
      pNum: Number(granted.find(other => other.id === line.id)?.pNum ?? line.rNum),
    }))
    // Amounts are in sub-materials where an item is issued by them: with one full box of 50 bolts
    // in the area, 60 is too many.
    const short = lines.find(line => line.pNum > amountOf(inStore(world, line.mId, one.warehouseAreaName)))
    // A shortage stops only a consent; a rejection goes through. This has to come before `decide`,
    // which changes the flow.
    if (short && comment === '通过') return { status: '1', t: `${lineOf(short).infoName}拟发放数量大于库存数量` }
    if (!decide(world, one, user!.id, comment, infoFlowRemark, infoFlowImagePath)) return { status: '-1' }
    // The granted amounts must be on the paper before it is handed over, because `handToStore`
    // reads them from there.
    one.lines = lines
    if (one.flow.currentStatus === '02') handToStore(world, one)
    return yes()
  },
  'POST /MaterialTwo/backTaskApp': ({ id }, world, { user }) => withdraw(byId(world, id), user?.id),
  'POST /MaterialTwo/deleteByActApp': ({ id }, world, { user }) => remove(applied(world), id, user?.id),
  'POST /MaterialTwo/checkAllreadyDelay'({ id }, world) {
    const one = byId(world, id)
    return one?.delay ? yes(one.delay) : { status: one ? '1' : '2' }
  },
  'POST /MaterialTwo/saveDelayTwoApp'(_asked, world, { json }) {
    const one = byId(world, json.id)
    // A requisition can be extended once: the number set below blocks a second attempt.
    if (!one || one.delay || !json.planReturnTime) return no('不能延期', '1')
    // The extension takes over the digits of the requisition: `LYLS20260102` gives `YQ20260102`.
    Object.assign(one, { delay: `YQ${one.materialCode.slice(4)}`, planReturnTime: json.planReturnTime })
    return yes()
  },

  'POST /MaterialTwo/checkMater'({ ids = '' }) {
    // An unknown id counts as a type of its own, so mixing it with a known one fails. Clamp and
    // bolts together give the single type `type-1`.
    const types = new Set(ids.split(',').map(id => materialOf(id)?.materialType ?? ''))
    return types.size > 1 ? { status: '1' } : yes([...types][0])
  },
  'GET /MaterialTwo/seeKuCun'({ mId, warehouseAreaName }, world) {
    if (!materialOf(mId)) return { status: '-1' }
    const units = inStore(world, mId, warehouseAreaName)
    // One row for each cargo space, however many items lie in it. The place must exist, which
    // holds because `takeIn` sets the space together with the in-store flag and `takeOut` clears
    // it.
    const list = [...new Set(units.map(unit => unit.spaceId))].map(spaceId => {
      const { csName, areaName } = placeOf(world, spaceId)!
      return { csName, areaName, kcNum: amountOf(units.filter(unit => unit.spaceId === spaceId)) }
    })
    return yes({ list, isZiFlag: isZiFlag(mId), message: list.length ? '' : '该库区没有此物资' })
  },
  'POST /MaterialTwo/infoMDetailTwoGoProcess': ({ wzId, mAreaId }, world) =>
    materialOf(wzId)
      ? yes({ kcNum: amountOf(inStore(world, wzId, mAreaId)), isZiFlag: isZiFlag(wzId) })
      : { status: '1' },
}

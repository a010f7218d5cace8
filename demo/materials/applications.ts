/*
 * Carries applications for repair, inspection and scrap from the request through signing and
 * approval to their effect on the stock. Applying marks the items as taken, so no second
 * application can claim them; a refusal frees them, and an approval takes repair and scrap items
 * out of the store at once. Inspection items leave only when they are sent out in a separate step.
 * The three kinds share the same handlers, made by functions that receive the member names each
 * kind uses. Papers, repair notes and the stock live in the world, so the order of requests
 * decides what each list shows.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { newFlow } from './flow'
import { inboundKey, scrapToStore, takenIn } from './inbound'
import { storeSignature } from './signatures'
import { code, recordOf, spaceByCode, stock, takeOut, type Unit, unitByCode, unitOf } from './stock'
import { flowApplications } from './workflow'

addMenus('物资维护', 1240, ['维修管理', 'wxgl'], ['维修记录', 'wxjl'], ['检测管理', 'jcgl'], ['报废管理', 'bfglIndex'])
addMenus('物资审批', 1270, ['检测审核', 'jcshlb'])
addMenus('旧版物资', 1280, ['旧版维修审核', 'wxshlb'], ['旧版报废审核', 'bfshlb'])
addMenus('物资仓储', 1190, ['检测出库', 'jcck'], ['检测审核', 'jcshlb'], ['维修入库', 'wxrk'])

/**
 * `wx` is repair, `jc` inspection and `bf` scrap. The code also serves as a key in `rowOf` and,
 * except for `jc`, in `flowApplications`.
 */
type Kind = 'wx' | 'jc' | 'bf'
/**
 * An application for repair, inspection or scrap. Those for repair and scrap are decided here for the 旧版 screens;
 * `workflow.ts` has them as the newer screens see them.
 */
interface Paper {
  kind: Kind
  id: string
  number: string
  applicant: string
  time: string
  remark: string
  mcrIds: string[]
  /**
   * While this is false the paper cannot be decided and appears only in its applicant's unsigned
   * list.
   */
  signed: boolean
  /**
   * A number as text, such as '01'. Each decision must raise it by exactly one.
   */
  status: string
  /** Who may decide it now; nobody when it has ended. */
  waitsFor: string[]
  /**
   * In the order they were taken; the last one settles the outcome once nobody is waited for.
   */
  decisions: { approver: string; shResult: string; approveRemark: string; approveTimeStr: string }[]
  /** Who has sent which item out for this inspection, by `mcrId`. */
  sentOut: Record<string, string>
}
/**
 * The Swedish locale writes date and time as '2026-01-31 09:05:00', which sorts as text.
 */
const now = () => new Date().toLocaleString('sv')
const head = 'u-sunhao'
/**
 * A fresh paper is signed and waits for `head`; callers override what differs.
 */
const begun = (kind: Kind, id: string, number: string, applicant: string, remark: string, mcrIds: string[]): Paper => {
  return {
    kind,
    id,
    number,
    applicant,
    remark,
    mcrIds,
    time: now(),
    signed: true,
    status: '01',
    waitsFor: [head],
    decisions: [],
    sentOut: {},
  }
}
/**
 * The number is built from kind and serial, so serial 28 of 'jc' gives 'JC20260128' with the id
 * 'jc-28'. Each serial must belong to a unit in the stock, or reading its `mcrId` throws.
 */
export const papers = part(world => {
  const one = (kind: Kind, serial: number, remark: string, more: Partial<Paper> = {}) => {
    const { mcrId } = unitByCode(world, code(serial).id)!
    return {
      ...begun(kind, `${kind}-${serial}`, `${kind.toUpperCase()}202601${serial}`, 'u-zhaolei', remark, [mcrId]),
      ...more,
    }
  }
  return [
    one('jc', 28, '安全带年度试验'),
    one('wx', 33, '验电器伸缩杆卡涩', { status: '03' }),
    one('wx', 19, '防振锤线夹变形', { signed: false }),
    one('bf', 25, '伞裙破损', { status: '03' }),
    one('bf', 18, '锤头脱落', { signed: false }),
  ]
})
/** What was done to an item in its latest repair, and by whom; by `mcrId`. */
const repairs = part(() => new Map<string, { mUser: string; mcontent: string }>())

/**
 * Accepts a missing unit and returns false for it, so callers can pass a failed lookup straight
 * in.
 */
const isInStore = (unit?: Unit) => unit?.useFlag === '06'
const isUnderRepair = (unit?: Unit) => unit?.useFlag === '03'
/** The `checkFlag` of an item from the application for it until that is refused, or the item leaves the store. */
const appliedFor = '02'
const notAppliedFor = '01'

function itemRow(world: World, unit: Unit) {
  const record = recordOf(world, unit)
  const deptIds = record.materialType === 'type-3' ? 'safety' : 'lines'
  // Yields false for units of any other `sType`, and spreading false adds no member to the row.
  const subs = unit.sType === '02' && { subZwzamount: unit.subKcNum }
  return {
    ...record,
    ...subs,
    mcId: unit.mcrId,
    cId: unit.codeId,
    materialTypeObject: { deptIds },
    mcmFlag: unit.mcrMFlag,
    mcdFlag: unit.mcrDFlag,
  }
}
const itemRows = (world: World, paper: Paper) => paper.mcrIds.map(id => itemRow(world, unitOf(world, id)!))
/**
 * The first test matters: an agreeing decision in the middle of the approval chain doesn't yet
 * mean the paper has passed.
 */
const passed = (paper: Paper) => !paper.waitsFor.length && paper.decisions.at(-1)?.shResult === '同意'
function rowOf(world: World, paper: Paper) {
  const { id, kind, number, status, applicant, remark } = paper
  // The same facts under the names each kind uses: `mcode` and `sstatus` for two of them, `mCode`
  // and `sStatus` for scrap. Rows of inspections come without their items, which have requests of
  // their own.
  const spelled = {
    wx: { mcode: number, sstatus: status, materialWxInfoList: itemRows(world, paper) },
    jc: { mcode: number, sstatus: status },
    bf: { mCode: number, sStatus: status, materialBfInfoList: itemRows(world, paper) },
  }
  const outcome = passed(paper) ? '已通过' : '未通过'
  // The outcome shows only when nobody is waited for; until then the paper is under review,
  // whatever has been decided so far.
  const rootName = paper.waitsFor.length ? '审核中' : outcome
  const applicantName = world.person(applicant)?.empName
  return {
    id,
    applicant,
    applicantName,
    applyTimeStr: paper.time,
    remark,
    rootName,
    sFlag: paper.waitsFor.length ? '01' : '02',
    ...spelled[kind],
  }
}
/**
 * The id must belong to an existing paper, as the lookup is asserted and an unknown one would
 * throw.
 */
export const paperRow = (world: World, id: string) =>
  rowOf(
    world,
    papers(world).find(paper => paper.id === id)!,
  )
/**
 * An empty result is answered with status '1' instead of an empty list.
 */
const rowsOrNone = (rows: object[]) => (rows.length ? yes(rows) : { status: '1' })
/**
 * Builds the handler for one list: `concerns` decides which papers the asking user sees.
 */
const list =
  (kind: Kind, concerns: (paper: Paper, user: string, world: World) => boolean): Handler =>
  ({ applicant, currentPage, pageNum }, world) => {
    // `pageNum` is used as the size of a page and `currentPage` as its number. Without a size the
    // whole list forms one page.
    const all = papers(world).filter(paper => paper.kind === kind && concerns(paper, applicant, world))
    return rowsOrNone(page(all, currentPage, pageNum ?? all.length).t.list.map(paper => rowOf(world, paper)))
  }
const signedOwn = (paper: Paper, user: string) => paper.applicant === user && paper.signed
const unsignedOwn = (paper: Paper, user: string) => paper.applicant === user && !paper.signed
const toDecide = (paper: Paper, user: string) => paper.signed && paper.waitsFor.includes(user)
/**
 * Keeps a paper in the approver's list after his decision, when `toDecide` no longer holds for
 * him.
 */
const concerning = (paper: Paper, user: string) =>
  toDecide(paper, user) || paper.decisions.some(decision => decision.approver === user)
/**
 * Concerns one fixed user and holds from the moment the first item is sent out until the inbound
 * list has this paper under its '03' key.
 */
const toTakeIn = (paper: Paper, user: string, world: World) =>
  user === 'u-tianjing' && Object.keys(paper.sentOut).length > 0 && !takenIn(world).has(inboundKey('03', paper.id))

const apply =
  (kind: Kind, member: string): Handler =>
  (_asked, world, { json }) => {
    // Unknown ids become missing units here and are turned down by the check on free items.
    const units = (json[member] ?? []).map((item: { mcrId: string }) => unitOf(world, item.mcrId)) as (
      Unit | undefined
    )[]
    // The number and the remark have other names depending on the kind, so the first one present
    // is used.
    const [number, remark] = [json.mcode ?? json.mCode, json.remark ?? json.jcRemarks]
    // `every` is true for an empty list, which is why the length is tested separately below. All
    // of this runs before the first change, so a refused application leaves no item marked.
    const areFree = units.every(unit => isInStore(unit) && unit?.checkFlag === notAppliedFor)
    if (!units.length || !areFree || !number || !json.applicantSignPath) return { status: '-1' }
    // Marks the units themselves in the stock. The mark is what makes `areFree` fail for a second
    // application for the same item.
    const mcrIds = units.map(unit => Object.assign(unit!, { checkFlag: appliedFor }).mcrId)
    // the next repair begins without what was done in the last one
    if (kind === 'wx') for (const mcrId of mcrIds) repairs(world).delete(mcrId)
    const paper = begun(kind, world.newId(), number, json.applicant, remark, mcrIds)
    // The status sent by the client wins over '01' and so sets which status the first decision
    // must bring.
    papers(world).unshift({ ...paper, status: json.sstatus ?? json.sStatus ?? '01' })
    const { id, applicant } = paper
    // Repair and scrap are also entered for the newer screens, under the same id but with a flow
    // of their own. Inspections are kept in `papers` alone.
    if (kind !== 'jc')
      flowApplications(world)[kind].unshift({
        id,
        applicant,
        mCode: number,
        remark,
        mcrIds,
        applyTime: Date.now(),
        flow: newFlow(),
      })
    return yes()
  }
const signLater: Handler = (_asked, world, { json }) => {
  // Looks only among unsigned papers, so signing twice gives status '1' the second time. Once
  // signed, the paper can be decided.
  const paper = papers(world).find(one => one.id === json.id && !one.signed)
  if (!paper) return { status: '1' }
  paper.signed = true
  return yes(storeSignature(world, json.base64Str))
}
/**
 * Takes a decision. `names` are the members in which a kind sends the application's id, the next approvers, the
 * decision, the next status, and "02" where the application ends with this decision.
 */
const decide =
  (...names: string[]): Handler =>
  (_asked, world, { json }) => {
    // The order of `names` has to match this destructuring, as nothing else ties a member to its
    // meaning.
    const [id, approvers, result, status, ends] = names.map(name => json[name] as string)
    // The user must be one of those waited for, a signature must be present and the status must be
    // the next one. With the paper at '01' only '02' is accepted, so the same request sent twice
    // fails the second time, as '03' is then expected.
    const paper = papers(world).find(one => one.id === id)
    if (
      !paper ||
      !toDecide(paper, json.approver) ||
      !json.approverSignPath ||
      Number(status) !== Number(paper.status) + 1
    )
      return { status: '-1' }
    const { approver, approveRemark } = json
    // The decision has to be stored, and `waitsFor` renewed, before `passed` is asked below, since
    // it reads both.
    paper.decisions.push({
      approver,
      approveRemark,
      shResult: result === '01' ? '同意' : '不同意',
      approveTimeStr: now(),
    })
    // The value '02' in `ends` closes the paper. Otherwise it goes to the named approvers,
    // separated by commas, or back to `head` when none are named.
    Object.assign(paper, { status, waitsFor: ends === '02' ? [] : (approvers || head).split(',').filter(Boolean) })
    // Stays empty while somebody still has to decide, so a decision in between touches no item.
    const units = paper.waitsFor.length ? [] : paper.mcrIds.map(mcrId => unitOf(world, mcrId)!)
    for (const unit of units) {
      // A refusal makes the item free for a new application. Approved repair and scrap items leave
      // the store with a code of their own, while approved inspection items stay until `saveJcck`
      // sends them out.
      if (!passed(paper)) unit.checkFlag = notAppliedFor
      else if (paper.kind !== 'jc') takeOut(unit, paper.kind === 'wx' ? '070' : '080')
    }
    const { number: mCode, remark, mcrIds } = paper
    // Approved scrap is also handed to the inbound code, with the applicant's name already looked
    // up.
    if (paper.kind === 'bf' && passed(paper))
      scrapToStore(world).push({ id, mCode, remark, mcrIds, applicantName: world.person(paper.applicant)!.empName })
    return yes()
  }

/**
 * Inspections that have ended with consent, whether or not their items have gone out yet;
 * `sentOut` tells these apart.
 */
const approvedInspections = (world: World) => papers(world).filter(paper => paper.kind === 'jc' && passed(paper))
/** The items of approved inspections: those that have been sent out for it, or those that still wait for that. */
const toInspect = (world: World, areOut: boolean) =>
  approvedInspections(world).flatMap(paper =>
    itemRows(world, paper)
      .filter(({ mcrId }) => !!paper.sentOut[mcrId] === areOut)
      .map(row => ({
        ...row,
        id: row.mcrId,
        mCode: paper.number,
        dName: row.mdName,
        operName: world.person(paper.sentOut[row.mcrId])?.empName,
      })),
  )
/**
 * Lists the stock units that `which` accepts, together with their repair note if there is one.
 * Without a note `muserName` is undefined.
 */
const inRepair = (world: World, which: (unit: Unit) => unknown) =>
  rowsOrNone(
    stock(world)
      .units.filter(which)
      .map(unit => {
        // Renames `typeName` to `materTypeName`, so the row has the value under the new name only.
        const { typeName: materTypeName, ...record } = recordOf(world, unit)
        const repair = repairs(world).get(unit.mcrId)
        return {
          ...record,
          ...repair,
          id: unit.mcrId,
          materTypeName,
          muserName: world.person(repair?.mUser ?? '')?.empName,
        }
      }),
  )
/**
 * Counted up before use, so the first scrap number handed out is 101.
 */
const numbers = part(() => ({ last: 100 }))

export const answers: Answers = {
  'GET /Material/getWzJcListByHw'({ cId }, world) {
    const space = spaceByCode(world, cId)
    // With an unknown space both sides can be undefined and match, so the answer below tests
    // `space` and not the list found.
    const units = stock(world).units.filter(unit => unit.spaceId === space?.id && unit.checkFlag === notAppliedFor)
    return space ? yes(units.map(unit => ({ ...itemRow(world, unit), cId }))) : { status: '1' }
  },
  'GET /Material/getWzMessage'({ cId }, world) {
    const unit = unitByCode(world, cId)
    // The tests go from general to specific, and the first that applies sets the status: '1' for
    // an unknown item, '2' for one not in the store, '3' for one already applied for. An item that
    // has left the store while applied for therefore gives '2'.
    if (!unit) return { status: '1' }
    if (!isInStore(unit)) return { status: '2' }
    if (unit.checkFlag === appliedFor) return { status: '3' }
    // some of its sub-materials are issued
    return unit.mcrDFlag === 6 ? { status: '-5' } : yes(itemRow(world, unit))
  },
  'GET /Material/findRkSqList': ({ cId }, world) =>
    unitByCode(world, cId) ? yes(recordOf(world, unitByCode(world, cId)!)) : { status: '1' },
  'GET /Material/bfsqList': ({ mdId }, world) =>
    unitByCode(world, mdId) ? yes([itemRow(world, unitByCode(world, mdId)!)]) : no('没有找到该物资', '1'),
  'GET /Material/getMaxNum': (_asked, world) => ({ t: { scrapNum: ++numbers(world).last } }),
  'POST /MaterialTwo/bfChildAmount': ({ mcrId, subZwzamount }, world) =>
    Number(subZwzamount) <= (unitOf(world, mcrId)?.subKcNum ?? 0)
      ? yes()
      : yes({ message: '报废数量大于库存数量' }, '1'),
  'POST /Material/saveWxSq': apply('wx', 'materialWxInfoList'),
  'POST /Material/saveJcSq': apply('jc', 'materialInfoList'),
  'POST /Material/saveBfsq': apply('bf', 'materialBfInfoList'),
  'POST /Material/saveWzWxSignaturePicApp': signLater,
  'POST /Material/saveWzBfSignaturePicApp': signLater,

  'GET /Material/wxglIndexList': list('wx', signedOwn),
  'GET /Material/wxglDqmList': list('wx', unsignedOwn),
  'GET /Material/bfglIndexList': list('bf', signedOwn),
  'GET /Material/bfglDqmList': list('bf', unsignedOwn),
  'GET /Material/wxshlbList': list('wx', concerning),
  'GET /Material/bfshlbList': list('bf', concerning),
  'POST /Material/getWzJcSq': list(
    'jc',
    (paper, user, world) => paper.applicant === user || toDecide(paper, user) || toTakeIn(paper, user, world),
  ),
  'POST /Material/getJcWzShList'({ sId }, world) {
    // Finds a paper of any kind by its id and adds the approver's name to each decision taken so
    // far.
    const paper = papers(world).find(one => one.id === sId)
    const approverList = paper?.decisions.map(decision => ({
      mdApproval: { ...decision, approverName: world.person(decision.approver)?.empName },
    }))
    return paper ? yes({ mdList: itemRows(world, paper), approverList }) : { status: '-1' }
  },
  'GET /Material/getWzJcBysIdList': ({ sId }, world) =>
    rowsOrNone(papers(world).flatMap(paper => (paper.id === sId ? itemRows(world, paper) : []))),
  'POST /Material/saveWxsh': decide('sid', 'approverIds', 'sresult', 'sStatus', 'sflag'),
  'POST /Material/saveJcSh': decide('sqId', 'approveIds', 'shResult', 'sstatus', 'sflag'),
  'POST /Material/saveBfsh': decide('sId', 'approverIds', 'sResult', 'sStatus', 'sFlag'),

  'GET /Material/getJcdckList': (_asked, world) => rowsOrNone(toInspect(world, false)),
  'GET /Material/getJcYckList': (_asked, world) => rowsOrNone(toInspect(world, true)),
  'POST /Material/saveJcck'(_asked, world, { json }) {
    const asked: { id: string; opUser?: string }[] = json.materialCodeRelationList ?? []
    // Pairs each item with an approved inspection that contains it and hasn't sent it out. An item
    // already sent out finds no paper and is refused.
    const items = asked.map(({ id, opUser }) => ({
      id,
      opUser,
      paper: approvedInspections(world).find(({ mcrIds, sentOut }) => mcrIds.includes(id) && !sentOut[id]),
    }))
    // All items are checked before the first is moved: one without a recipient or a paper stops
    // the whole request.
    if (!items.every(({ opUser, paper }) => opUser && paper)) return { status: '-1' }
    for (const { id, opUser, paper } of items) {
      takeOut(unitOf(world, id)!, '060')
      // Recording the recipient moves the item from the waiting list to the list of those sent
      // out, and lets the paper appear for taking in.
      paper!.sentOut[id] = opUser!
    }
    return yes()
  },
  'GET /Material/findWxWdjList': (_asked, world) =>
    inRepair(world, unit => isUnderRepair(unit) && !repairs(world).has(unit.mcrId)),
  'GET /Material/getWzWxJl': ({ mUser }, world) =>
    inRepair(world, unit => repairs(world).get(unit.mcrId)?.mUser === mUser),
  'GET /Material/getWxrkJl': (_asked, world) =>
    inRepair(world, unit => isUnderRepair(unit) && repairs(world).has(unit.mcrId)),
  'POST /Material/saveWxJl'(_asked, world, { json: { id, mUser, mcontent } }) {
    // A note is accepted only for an item under repair and only with some content.
    if (!isUnderRepair(unitOf(world, id)) || !mcontent) return { status: '1' }
    // A second note for the same item replaces the first. Its presence moves the item from the
    // list of open repairs to the one for taking back into the store.
    repairs(world).set(id, { mUser, mcontent })
    return yes()
  },
}

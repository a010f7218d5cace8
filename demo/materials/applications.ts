import { type Answers, type Handler, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { newFlow } from './flow'
import { scrapToStore, takenIn } from './inbound'
import { storeSignature } from './signatures'
import { code, recordOf, spaceByCode, stock, takeOut, type Unit, unitByCode, unitOf } from './stock'
import { flowApplications } from './workflow'

addMenus('物资维护', 1240, ['维修管理', 'wxgl'], ['维修记录', 'wxjl'], ['检测管理', 'jcgl'], ['报废管理', 'bfglIndex'])
addMenus('物资审批', 1270, ['检测审核', 'jcshlb'])
addMenus('旧版物资', 1280, ['旧版维修审核', 'wxshlb'], ['旧版报废审核', 'bfshlb'])
addMenus('物资仓储', 1190, ['检测出库', 'jcck'], ['检测审核', 'jcshlb'], ['维修入库', 'wxrk'])

type Kind = 'wx' | 'jc' | 'bf'
/** An application for repair, inspection or scrap, as the older approval sees it. */
interface Paper {
  kind: Kind
  id: string
  number: string
  applicant: string
  time: string
  remark: string
  mcrIds: string[]
  signed: boolean
  status: string
  /** Who may decide it now; nobody when it has ended. */
  waitsFor: string[]
  decisions: { approver: string; shResult: string; approveRemark: string; approveTimeStr: string }[]
}
const now = () => new Date().toLocaleString('sv')
const head = 'u-sunhao'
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
  }
}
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
/** Who has sent an item out for its inspection, and what was done to one that is out for repair; by `mcrId`. */
const sentOut = part(() => new Map<string, string>())
const repairs = part(() => new Map<string, { mUser: string; mcontent: string }>())

function lineOf(world: World, unit: Unit) {
  const record = recordOf(world, unit)
  const deptIds = record.materialType === 'type-3' ? 'safety' : 'lines'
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
const linesOf = (world: World, paper: Paper) => paper.mcrIds.map(id => lineOf(world, unitOf(world, id)!))
const passed = (paper: Paper) => !paper.waitsFor.length && paper.decisions.at(-1)?.shResult === '同意'
function rowOf(world: World, paper: Paper) {
  const { id, kind, number, status, applicant, remark } = paper
  const spelled = {
    wx: { mcode: number, sstatus: status, materialWxInfoList: linesOf(world, paper) },
    jc: { mcode: number, sstatus: status },
    bf: { mCode: number, sStatus: status, materialBfInfoList: linesOf(world, paper) },
  }
  const outcome = passed(paper) ? '已通过' : '未通过'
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
export const paperRow = (world: World, id: string) =>
  rowOf(
    world,
    papers(world).find(paper => paper.id === id)!,
  )
const some = (rows: object[]) => (rows.length ? yes(rows) : { status: '1' })
const list =
  (kind: Kind, concerns: (paper: Paper, user: string, world: World) => boolean): Handler =>
  ({ applicant, currentPage, pageNum }, world) => {
    const all = papers(world).filter(paper => paper.kind === kind && concerns(paper, applicant, world))
    return some(page(all, currentPage, pageNum ?? all.length).t.list.map(paper => rowOf(world, paper)))
  }
const own = (signed: boolean) => (paper: Paper, user: string) => paper.applicant === user && paper.signed === signed
const toDecide = (paper: Paper, user: string) => paper.signed && paper.waitsFor.includes(user)
const concerning = (paper: Paper, user: string) =>
  toDecide(paper, user) || paper.decisions.some(decision => decision.approver === user)
const toTakeIn = (paper: Paper, user: string, world: World) =>
  user === 'u-tianjing' && paper.mcrIds.some(id => sentOut(world).has(id)) && !takenIn(world).has(`03 ${paper.id}`)

const apply =
  (kind: Kind, member: string): Handler =>
  (_asked, world, { json }) => {
    const units = (json[member] ?? []).map((line: { mcrId: string }) => unitOf(world, line.mcrId)) as (
      Unit | undefined
    )[]
    const [number, remark] = [json.mcode ?? json.mCode, json.remark ?? json.jcRemarks]
    const free = units.every(unit => unit?.useFlag === '06' && unit.checkFlag === '01')
    if (!units.length || !free || !number || !json.applicantSignPath) return { status: '-1' }
    const mcrIds = units.map(unit => Object.assign(unit!, { checkFlag: '02' }).mcrId)
    const paper = begun(kind, world.newId(), number, json.applicant, remark, mcrIds)
    papers(world).unshift({ ...paper, status: json.sstatus ?? json.sStatus ?? '01' })
    const { id, applicant } = paper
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
  const paper = papers(world).find(one => one.id === json.id && !one.signed)
  if (!paper) return { status: '1' }
  paper.signed = true
  return yes(storeSignature(world, json.base64Str))
}
/** The names under which a kind sends its id, the next approvers, the decision, the next status and the flag. */
const decide =
  (...names: string[]): Handler =>
  (_asked, world, { json }) => {
    const [id, approvers, result, status, flag] = names.map(name => json[name] as string)
    const paper = papers(world).find(one => one.id === id)
    if (
      !paper ||
      !toDecide(paper, json.approver) ||
      !json.approverSignPath ||
      Number(status) !== Number(paper.status) + 1
    )
      return { status: '-1' }
    const { approver, approveRemark } = json
    paper.decisions.push({
      approver,
      approveRemark,
      shResult: result === '01' ? '同意' : '不同意',
      approveTimeStr: now(),
    })
    Object.assign(paper, { status, waitsFor: flag === '02' ? [] : (approvers || head).split(',').filter(Boolean) })
    const units = paper.waitsFor.length ? [] : paper.mcrIds.map(mcrId => unitOf(world, mcrId)!)
    for (const unit of units) {
      if (!passed(paper)) unit.checkFlag = '01'
      else if (paper.kind !== 'jc') takeOut(unit, paper.kind === 'wx' ? '070' : '080')
    }
    const { number: mCode, remark, mcrIds } = paper
    if (paper.kind === 'bf' && passed(paper))
      scrapToStore(world).push({ id, mCode, remark, mcrIds, applicantName: world.person(paper.applicant)!.empName })
    return yes()
  }

const inspected = (world: World, out: boolean) =>
  papers(world)
    .filter(paper => paper.kind === 'jc' && passed(paper))
    .flatMap(paper =>
      linesOf(world, paper).map(line => ({ ...line, id: line.mcrId, mCode: paper.number, dName: line.mdName })),
    )
    .filter(line => sentOut(world).has(line.id) === out)
    .map(line => ({ ...line, operName: world.person(sentOut(world).get(line.id) ?? '')?.empName }))
const inRepair = (world: World, which: (unit: Unit) => unknown) =>
  some(
    stock(world)
      .units.filter(which)
      .map(unit => {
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
const numbers = part(() => ({ last: 100 }))

export const answers: Answers = {
  'GET /Material/getWzJcListByHw'({ cId }, world) {
    const space = spaceByCode(world, cId)
    const units = stock(world).units.filter(unit => unit.spaceId === space?.id && unit.checkFlag === '01')
    return space ? yes(units.map(unit => ({ ...lineOf(world, unit), cId }))) : { status: '1' }
  },
  'GET /Material/getWzMessage'({ cId }, world) {
    const unit = unitByCode(world, cId)
    const refused = (status: string) => yes(undefined, status)
    if (!unit) return refused('1')
    if (unit.useFlag !== '06') return refused('2')
    if (unit.checkFlag === '02') return refused('3')
    return unit.mcrDFlag === 6 ? refused('-5') : yes(lineOf(world, unit), '0')
  },
  'GET /Material/findRkSqList': ({ cId }, world) =>
    unitByCode(world, cId) ? yes(recordOf(world, unitByCode(world, cId)!)) : { status: '1' },
  'GET /Material/bfsqList': ({ mdId }, world) =>
    unitByCode(world, mdId) ? yes([lineOf(world, unitByCode(world, mdId)!)]) : no('没有找到该物资', '1'),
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

  'GET /Material/wxglIndexList': list('wx', own(true)),
  'GET /Material/wxglDqmList': list('wx', own(false)),
  'GET /Material/bfglIndexList': list('bf', own(true)),
  'GET /Material/bfglDqmList': list('bf', own(false)),
  'GET /Material/wxshlbList': list('wx', concerning),
  'GET /Material/bfshlbList': list('bf', concerning),
  'POST /Material/getWzJcSq': list(
    'jc',
    (paper, user, world) => paper.applicant === user || toDecide(paper, user) || toTakeIn(paper, user, world),
  ),
  'POST /Material/getJcWzShList'({ sId }, world) {
    const paper = papers(world).find(one => one.id === sId)
    const approverList = paper?.decisions.map(decision => ({
      mdApproval: { ...decision, approverName: world.person(decision.approver)?.empName },
    }))
    return paper ? yes({ mdList: linesOf(world, paper), approverList }) : { status: '-1' }
  },
  'GET /Material/getWzJcBysIdList': ({ sId }, world) =>
    some(papers(world).flatMap(paper => (paper.id === sId ? linesOf(world, paper) : []))),
  'POST /Material/saveWxsh': decide('sid', 'approverIds', 'sresult', 'sStatus', 'sflag'),
  'POST /Material/saveJcSh': decide('sqId', 'approveIds', 'shResult', 'sstatus', 'sflag'),
  'POST /Material/saveBfsh': decide('sId', 'approverIds', 'sResult', 'sStatus', 'sFlag'),

  'GET /Material/getJcdckList': (_asked, world) => some(inspected(world, false)),
  'GET /Material/getJcYckList': (_asked, world) => some(inspected(world, true)),
  'POST /Material/saveJcck'(_asked, world, { json }) {
    const lines: { id: string; opUser?: string }[] = json.materialCodeRelationList ?? []
    if (!lines.every(({ id, opUser }) => opUser && inspected(world, false).some(one => one.id === id)))
      return { status: '-1' }
    for (const { id, opUser } of lines) sentOut(world).set(takeOut(unitOf(world, id)!, '060').mcrId, opUser!)
    return yes()
  },
  'GET /Material/findWxWdjList': (_asked, world) =>
    inRepair(world, unit => unit.useFlag === '03' && !repairs(world).has(unit.mcrId)),
  'GET /Material/getWzWxJl': ({ mUser }, world) =>
    inRepair(world, unit => repairs(world).get(unit.mcrId)?.mUser === mUser),
  'GET /Material/getWxrkJl': (_asked, world) =>
    inRepair(world, unit => unit.useFlag === '03' && repairs(world).has(unit.mcrId)),
  'POST /Material/saveWxJl'(_asked, world, { json: { id, mUser, mcontent } }) {
    if (unitOf(world, id)?.useFlag !== '03' || !mcontent) return { status: '1' }
    repairs(world).set(id, { mUser, mcontent })
    return yes()
  },
}

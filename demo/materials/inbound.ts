/*
 * Takes items into store and answers the lookups around that: suppliers, cargo spaces, stock
 * lists, files and scrap that waits for its store. An inbound arrives as a batch. `refusalOf`
 * checks every entry against the batch and the receipt line before `book` changes the first one,
 * so a refused batch leaves the stock as it was. Ended applications are noted in `takenIn`, which
 * hides stored scrap from the waiting list.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { extendWorld, part, type World } from '../world'
import './firstDay'
import { receiptLine } from './receipts'
import {
  addUnit,
  areas,
  code,
  codeOf,
  inStore,
  isFree,
  materialOf,
  placeOf,
  recordOf,
  spaceByCode,
  spaceOf,
  stock,
  takeIn,
  takeOut,
  type Unit,
  unitByCode,
  unitOf,
} from './stock'

addMenus(
  '物资仓储',
  1170,
  ['入库管理', 'rkgllb'],
  ['物资入库', 'wuziruku'],
  ['采购收料单', 'rkSq'],
  ['实时库存', 'sskc'],
)

export const suppliers = [
  { id: 'gys-1', name: '泉城电力金具厂' },
  { id: 'gys-2', name: '东山电瓷有限公司' },
  { id: 'gys-3', name: '安行安全器具公司' },
]

/** The approved scrap applications whose items wait for the scrap store; whoever approves one puts it here. */
export const scrapToStore = part(
  () => [] as { id: string; mCode: string; applicantName: string; remark?: string; mcrIds: string[] }[],
)
/** The applications that an inbound has ended, each by its `inboundKey`. */
export const takenIn = part(() => new Set<string>())
/** "02 bf-25": the kind of an application ("01" repair, "02" scrap, "03" inspection) and its id. */
export const inboundKey = (kind: string, id: string) => `${kind} ${id}`
/** What was attached to inbounds. */
export const attached = part(() => [] as Record<string, string>[])

// The calls run from the inside out: the detector is added, laid in "cs-5" and taken out again, so
// it has been through the store before the scrap application names it.
extendWorld(world => {
  const { mcrId } = takeOut(takeIn(addUnit(world, 'wz-detector', { codeId: code(10).id }), 'cs-5'), '080')
  const remark = '绝缘杆开裂，无法修复'
  scrapToStore(world).push({ id: 'bf-stored', mCode: 'BF20250031', applicantName: '周强', remark, mcrIds: [mcrId] })
})

/**
 * Needs a known area id and throws on any other. The callers pass the area of a place that was
 * found.
 */
const isScrap = (mwaId: string) => areas.find(area => area.id === mwaId)!.scrap
/**
 * `isSub` is sent as the text "true" or "false", and is "true" only from a `materialNum` of 2
 * upwards.
 */
const listed = <R extends { materialNum: number }>(item: R) => yes([{ ...item, isSub: String(item.materialNum > 1) }])
/**
 * Without a unit the comparison is with undefined, which fits no holding, so the result is an
 * empty list and not an error.
 */
const heldOf = (world: World, unit?: Unit) =>
  stock(world).holdings.filter(holding => holding.mcrId === unit?.mcrId && !holding.endUseTime)

/**
 * One entry of the batch, with its numbers as text. `mCId` or `twoCodeId` finds a known item. An
 * entry that finds none passes only with the `mFlag` "02", and `book` then creates the unit.
 */
interface InboundRecord {
  mCId?: string
  twoCodeId: string
  wzId: string
  csId: string
  sId?: string
  rkType: string
  mFlag: string
  wzsl: string
  operater: string
}
/**
 * The movement that `takeIn` records for each `rkType`. A type that is absent here gives
 * undefined, and `refusalOf` uses that to refuse unknown types.
 */
const movements: Record<string, string> = { '01': '010', '03': '010', '04': '020', '05': '030', '06': '040' }
const itemOf = (world: World, one: InboundRecord) => unitOf(world, one.mCId) ?? unitByCode(world, one.twoCodeId)
/**
 * An item that does not exist yet counts with the `materialNum` of its material, so `wzId` must be
 * a known one.
 */
const amount = (world: World, one: InboundRecord) => (itemOf(world, one) ?? materialOf(one.wzId)!).materialNum

function refusalOf(world: World, one: InboundRecord, all: InboundRecord[]) {
  const unit = itemOf(world, one)
  const known =
    materialOf(one.wzId) && spaceOf(world, one.csId) && movements[one.rkType] && (unit || one.mFlag === '02')
  // Each entry repeats the size of the batch: with 3 entries, each `wzsl` must be "3".
  if (!known || !one.operater || Number(one.wzsl) !== all.length) return '参数错误'
  // A unit can lie in store while some of its sub-materials are with people. Its holder may then
  // give them back with "03", although the unit itself has a space.
  const returnsSubs = one.rkType === '03' && heldOf(world, unit).some(held => held.cUser === one.operater)
  const plain = ['01', '03'].includes(one.rkType)
  if (plain && unit?.spaceId && !returnsSubs) return `${codeOf(unit.codeId)?.name}已在库，不能重复入库`
  const line = receiptLine(world, one.sId, one.wzId)
  // The entries are checked before any is booked, so those of one material are added up. With
  // `rNum` 3 and `pNum` 2, two single items make 4 and are refused, though each alone would fit.
  const coming = all.reduce((sum, other) => sum + (other.wzId === one.wzId ? amount(world, other) : 0), 0)
  // No receipt line means no limit. Falling through to here without a return accepts the entry.
  if (line && line.pNum + coming > line.rNum) return '入库数量超过了申请数量'
}
/**
 * Expects an entry that `refusalOf` has let pass, since it checks nothing itself.
 */
function book(world: World, one: InboundRecord) {
  const unit = itemOf(world, one) ?? addUnit(world, one.wzId)
  // A holding of the whole item ends whoever has it, but one of sub-materials only if it is the
  // operator's. What others hold of the same unit stays with them.
  for (const held of heldOf(world, unit).filter(held => !held.sMNum || held.cUser === one.operater)) {
    held.endUseTime = new Date().toLocaleString('sv')
    // Returned sub-materials go back into the unit's stock: a holding of 6 raises it by 6, and a
    // whole item adds 0.
    unit.subKcNum += held.sMNum ?? 0
  }
  takeIn(unit, one.csId, movements[one.rkType])
  const line = receiptLine(world, one.sId, one.wzId)
  // Adds the same quantity that `amount` counted in the check, so `pNum` does not pass `rNum`.
  if (line) line.pNum += unit.materialNum
}

export const answers: Answers = {
  'GET /Material/findGysList': () => yes(suppliers),
  'GET /Material/materidalRkList'({ id, mdId }, world) {
    const unit = unitByCode(world, mdId)
    // A scanned code takes precedence over `id`. The statuses differ on purpose of the lookup:
    // "-1" for a code without a unit, "1" for an unknown material.
    if (mdId) return unit ? listed(recordOf(world, unit)) : { status: '-1' }
    return materialOf(id) ? listed(materialOf(id)!) : { status: '1' }
  },
  'GET /Material/getMaterialInfoQS': ({ mCId }, world) => yes(heldOf(world, unitOf(world, mCId))),
  'GET /Material/getZyList'({ cId }, world, { user }) {
    const holdings = heldOf(world, unitByCode(world, cId)).filter(held => held.cUser === user?.id)
    return holdings.length ? yes(holdings) : { status: '1' }
  },

  /** The cargo spaces in which these materials lie already; for scrap, those of the scrap store. */
  'GET /Material/getCargoByMId'({ mIds = '', bfCheck }, world) {
    const used = mIds.split(',').flatMap(id => inStore(world, id).map(unit => unit.spaceId))
    const places = stock(world)
      .spaces.map(space => placeOf(world, space.id)!)
      .filter(place => (bfCheck === '1' ? isScrap(place.mwaId) : used.includes(place.spaceId)))
    return places.length ? yes(places) : { status: '1' }
  },
  'GET /Material/findByCodeList'({ twoDcodeId, bfCheck }, world) {
    const place = placeOf(world, spaceByCode(world, twoDcodeId)?.id)
    // The kind of store must match the question: a scrap space passes only with `bfCheck` "1", any
    // other space only without it. An unknown code gets the same status as a wrong kind.
    return place && isScrap(place.mwaId) === (bfCheck === '1') ? yes([place]) : { status: '2' }
  },

  'POST /Material/saveFile'(_asked, world, { files: [file] }) {
    const path = `/upload/material/${world.newId()}.jpg`
    world.uploads.set(path, file)
    // The answer is plain text, the stored path and the file's own name with a comma between them.
    return `${path},${file.name}`
  },
  'GET /Material/saveCodeRelation'({ mId, cId }, world) {
    if (materialOf(mId) && isFree(world, cId)) addUnit(world, mId, { codeId: cId })
    // The answer depends on where the code leads now, not on whether a unit was added above.
    // Repeating a pair that is already bound therefore succeeds.
    return unitByCode(world, cId)?.materialId === mId ? 'sucess' : 'error'
  },
  'POST /Material/saveRuku'(_asked, world, { json }) {
    const all: InboundRecord[] = json?.rkList ?? []
    // All entries are checked here before the loop below books any, and the first reason found
    // stands for the whole batch. An empty batch is refused too.
    const refusal = all.length ? all.map(one => refusalOf(world, one, all)).find(Boolean) : '参数错误'
    if (refusal) return yes(refusal, '1')
    for (const one of all) book(world, one)
    return yes()
  },
  'GET /Material/saveFujian'(asked, world) {
    if (!asked.aPath || !asked.wzIds) return 'error'
    attached(world).push(asked)
    return 'sucess'
  },
  'GET /Material/updateRkStatus'({ sqdId = '', sqdType }, world) {
    if (!sqdId || !sqdType) return no('更新失败', '1')
    // Empty pieces are dropped, so "bf-1,bf-2," adds two keys. Adding a key again changes nothing.
    for (const id of sqdId.split(',').filter(Boolean)) takenIn(world).add(inboundKey(sqdType, id))
    return yes()
  },
  'GET /Material/getBfrkJl'(_asked, world) {
    const rows = scrapToStore(world)
      .filter(one => !takenIn(world).has(inboundKey('02', one.id)))
      .map(({ mcrIds, ...one }) => ({
        ...one,
        materialBfInfoList: mcrIds.map(id => recordOf(world, unitOf(world, id)!)),
      }))
    return rows.length ? yes(rows) : { status: '1' }
  },

  'POST /Material/findInventoryList'({ 'material.sdNo': sdNo = '', wzId, dName = '' }, world) {
    // The filters look for a part of the text, and an empty filter matches every row. Units
    // without a code or `sdNo` are compared as empty text, so they drop out once that filter is
    // filled.
    const rows = stock(world)
      .units.filter(unit => unit.useFlag === '06' && (!wzId || unit.materialId === wzId))
      .map(unit => ({
        material: recordOf(world, unit),
        dName: codeOf(unit.codeId)?.name ?? '',
        csName: spaceOf(world, unit.spaceId)?.csName,
        sMNum: unit.subKcNum,
      }))
      .filter(row => row.dName.includes(dName) && (row.material.sdNo ?? '').includes(sdNo))
    return rows.length ? yes(rows) : { status: '1' }
  },
}

/*
 * Issues items from store in two ways. The planned way goes through `issueFor`, which checks an
 * outbound against one plan of a requisition before it issues anything; the holdings follow only
 * when the requisition is signed for. The quick way issues an item and makes it a holding at once,
 * and `saveQuickApply` later creates one requisition for all such issues of a person. Until then
 * they are recognised by their missing `rId`.
 */
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import type { World } from '../world'
import {
  addRequisition,
  areas,
  hold,
  inStore,
  issue,
  issuedOf,
  materialOf,
  placeOf,
  type Requisition,
  stock,
  type Unit,
  unitOf,
} from './stock'

addMenus('物资仓储', 1165, ['出库管理', 'ckgllb'])
addMenus('物资申请', 1245, ['绿色通道', 'quickCkList'])

type Asked = Record<string, string>
/**
 * The Swedish locale writes a local date as year-month-day, so comparing two of these texts also
 * orders them by time.
 */
const dayOf = (time: number) => new Date(time).toLocaleDateString('sv')

/**
 * The applicant must be a known person. The names of all materials are joined into one text, so
 * the `infoName` filter finds a requisition by any of its lines.
 */
function entryOf(
  world: World,
  { id, materialCode, rootName, applicant, applyTime, provideStatus, lines }: Requisition,
) {
  const { empName: applicantName, office } = world.person(applicant)!
  const infoName = lines.map(line => materialOf(line.mId)?.materialName).join('、')
  const applyTimeStr = dayOf(applyTime)
  return {
    id,
    materialCode,
    rootName,
    provideStatus,
    applicantName,
    applicationUnitName: office.name,
    infoName,
    applyTimeStr,
  }
}

/** Issues items, or `subs` sub-materials of one, against a plan that still lacks as many. */
function issueFor(world: World, asked: Asked, units: (Unit | undefined)[], subs?: number) {
  const { rId, requisitionInfoId, maaId, wId, operater, isDamaged, isDamagedRemark } = asked
  // A requisition without a `provideStatus` is treated as not found and ends in the parameter
  // error below.
  const requisition = stock(world).requisitions.find(one => one.id === rId && one.provideStatus)
  // its applicant may have closed it before all was issued
  if (requisition?.provideStatus === '03') return no('该申请单已发放完毕或已关闭', '1')
  const line = requisition?.lines.find(one => one.id === requisitionInfoId)
  // Both ids must fit, so a plan cannot be drawn from another area than its own.
  const plan = line?.plans.find(one => one.maaId === maaId && one.wId === wId)
  // `ckType` must agree with the kind of call: "11" when sub-materials are issued, "01" for whole
  // items.
  if (!plan || !world.person(operater) || asked.ckType !== (subs ? '11' : '01')) return no('参数错误', '1')
  const available = inStore(world, line!.mId, wId)
  // `available` holds only this material in this area, which rules out a unit of another kind or
  // place. For whole items the quantity test compares 0 and passes unless the stock is negative.
  if (!units.every(unit => unit && available.includes(unit) && (subs ?? 0) <= unit.subKcNum)) return no('库存不足', '1')
  // With `pNum` 5 and 3 issued, 2 more pass and 3 are refused. Sub-materials count by quantity,
  // whole items by the number of units.
  if (issuedOf(world, maaId) + (subs ?? units.length) > plan.pNum) return no('出库数量超过拟发数量', '1')
  const how = { rId, requisitionInfoId, maaId, operater, isDamaged, isDamagedRemark, count: subs ?? 1, sub: !!subs }
  // Nothing is issued until every unit has passed, so a batch goes out whole or not at all. Each
  // whole unit gets its own issue with count 1.
  for (const unit of units) issue(world, unit!, how)
  return yes(true)
}

const lyingIn = (world: World, csId: string) =>
  stock(world).units.filter(unit => unit.spaceId === csId && unit.useFlag === '06')
/**
 * Refuses "0", "1.5" and "abc", and also empty text, which `Number` turns into 0.
 */
const isCount = (text: string) => Number.isInteger(Number(text)) && Number(text) > 0
/** The quick outbounds for which nobody has applied yet. */
const quickOnes = (world: World, userId: string) =>
  stock(world).issues.filter(one => !one.rId && one.operater === userId)
/** The area that a quick outbound was drawn from. */
const drawnFrom = new WeakMap<object, string | undefined>()

export const answers: Answers = {
  // "01" asks for those that have been issued
  'POST /MeterialCKrecord/getCkglList'(asked, world) {
    const { startDate, endDate } = asked
    // The asked status is not the stored one: "01" selects requisitions with "03", and anything
    // else selects those with "01".
    const rows = stock(world)
      .requisitions.filter(requisition => requisition.provideStatus === (asked.provideStatus === '01' ? '03' : '01'))
      .map(requisition => entryOf(world, requisition))
      .filter(row =>
        (['rootName', 'applicantName', 'applicationUnitName', 'infoName'] as const).every(key =>
          row[key].includes(asked[key] ?? ''),
        ),
      )
      .filter(row => (!startDate || row.applyTimeStr >= startDate) && (!endDate || row.applyTimeStr <= endDate))
    // The page size is fixed at 5 here, while the detail list takes it from the request.
    return rows.length ? page(rows, asked.pageNo, 5) : { status: '1' }
  },
  'POST /MeterialCKrecord/getCkApplicationFormDetail'({ rId, pageNo, pageSize }, world) {
    const lines = stock(world).requisitions.find(requisition => requisition.id === rId)?.lines ?? []
    // There is one row for each plan and not for each line: a material planned from two areas
    // appears twice, each time with what was issued under that plan.
    const rows = lines.flatMap(line =>
      line.plans.map(plan => {
        const { materialName, specification, materialDw } = materialOf(line.mId)!
        const ids = { requisitionid: rId, requisitionInfoId: line.id, materialId: line.mId }
        const areaName = areas.find(area => area.id === plan.wId)?.name
        return {
          ...ids,
          ...plan,
          materialName,
          specification,
          materialDw,
          areaName,
          ckNum: issuedOf(world, plan.maaId),
        }
      }),
    )
    return rows.length ? page(rows, pageNo, pageSize) : { status: '1' }
  },

  'POST /MeterialCKrecord/saveCkRecord': (asked, world) => issueFor(world, asked, [unitOf(world, asked.mCId)]),
  'POST /MeterialCKrecord/saveSubMaterialRk': (asked, world) =>
    isCount(asked.sMNum)
      ? issueFor(world, asked, [unitOf(world, asked.mCId)], Number(asked.sMNum))
      : no('参数错误', '1'),
  'POST /MeterialCKrecord/getMaterialInfoForAppByCargo'({ csId }, world) {
    // Repeated ids are kept for counting: a, b, a gives a row for a with 2 and one for b with 1.
    const ids = lyingIn(world, csId).map(unit => unit.materialId)
    const rows = [...new Set(ids)].map(wzId => {
      const { materialName, specification } = materialOf(wzId)!
      return { wzId, materialName, specification, nowNums: ids.filter(id => id === wzId).length }
    })
    return rows.length ? yes(rows) : { status: '1' }
  },
  'POST /MeterialCKrecord/saveCkRecordByCargo'(asked, world) {
    const units = lyingIn(world, asked.csId).filter(unit => unit.materialId === asked['bMaterialInfo.id'])
    // Units of `sType` "02" go out by quantity, which this request cannot express, so one such
    // unit refuses the whole call.
    if (units.some(unit => unit.sType === '02')) return no('该物资须按子物资出库', '1')
    // Units with the `checkFlag` "02" lie in the space but are left out of both the count and the
    // choice.
    const free = units.filter(unit => unit.checkFlag !== '02')
    if (!isCount(asked.ckNum) || free.length < Number(asked.ckNum)) return no('库存不足', '1')
    // Takes the first ones in stock order. `issueFor` still checks them against the plan and its
    // area.
    return issueFor(world, asked, free.slice(0, Number(asked.ckNum)))
  },

  'POST /MeterialCKrecord/getQuickCkList': ({ current }, world) =>
    yes(
      quickOnes(world, current).map(({ id, mcrId, count }) => ({
        id,
        bMaterialInfo: materialOf(unitOf(world, mcrId)!.materialId),
        sMNum: count,
      })),
    ),
  'POST /MeterialCKrecord/saveQuickCkRecord'({ mCId, current, ckType, ckNum }, world) {
    const unit = unitOf(world, mCId)
    const sub = ckType === '11'
    if (unit?.useFlag !== '06' || !world.person(current) || !isCount(ckNum)) return no('参数错误', '1')
    // A whole item can only go out as 1, sub-materials up to the unit's stock.
    if (Number(ckNum) > (sub ? unit.subKcNum : 1)) return no('库存不足', '1')
    // Read before the issue, while the unit still lies in store, because the later application has
    // to name this area.
    const area = placeOf(world, unit.spaceId)?.mwaId
    const made = issue(world, unit, { operater: current, count: Number(ckNum), sub })
    // The key is the issue object itself, so `saveQuickApply` must look it up with the same object
    // and not with a copy.
    drawnFrom.set(made, area)
    // There is no signing step on this way, so the person becomes the holder right away.
    hold(world, made, current)
    return yes(true)
  },
  'GET /MeterialCKrecord/saveQuickApply'({ applicant }, world) {
    const issues = quickOnes(world, applicant)
    if (!issues.length) return no('无对应物资', '1')
    // With "03" and "01" the requisition starts out as issued and signed. `issueFor` then refuses
    // further outbounds for it, and `saveLySign` does not accept it again.
    const { id: rId, lines } = addRequisition(
      world,
      { applicant, rootName: '绿色通道', provideStatus: '03', signStatus: '01' },
      issues.map(one => [unitOf(world, one.mcrId)!.materialId, one.count, drawnFrom.get(one) ?? '']),
    )
    // Line and issue are matched by position, so `addRequisition` must return the lines in the
    // order they were given. Once `rId` is set, `quickOnes` no longer finds the issue, and a
    // second application has nothing to take.
    lines.forEach(({ id, plans }, at) =>
      Object.assign(issues[at], { rId, requisitionInfoId: id, maaId: plans[0].maaId }),
    )
    return yes(true)
  },
}

import { createHash } from 'node:crypto'
import { extendWorld, part, type World } from '../world'

/** Gives the store its department head. */
extendWorld(world => {
  const head = world.person('u-sunhao')!
  head.roleEname = 'wzbmzg'
  head.roles.push({ enname: 'wzbmzg', dataScope: '4' })
})

export const areas = [
  { id: 'area-1', name: '备品备件库', scrap: false },
  { id: 'area-2', name: '工器具库', scrap: false },
  { id: 'area-3', name: '报废库', scrap: true },
  { id: 'area-4', name: '应急库(筹建)', scrap: false },
]
export const shelves = [
  { msId: 'shelf-1', shelvesName: 'A货架', mwaId: 'area-1' },
  { msId: 'shelf-2', shelvesName: 'B货架', mwaId: 'area-1' },
  { msId: 'shelf-3', shelvesName: 'C货架', mwaId: 'area-2' },
  { msId: 'shelf-4', shelvesName: '报废货架', mwaId: 'area-3' },
]
export const types = [
  { id: 'type-1', name: '金具' },
  { id: 'type-2', name: '绝缘子' },
  { id: 'type-3', name: '安全工器具' },
]
/** The catalogue; `materialNum` is how many sub-materials an item holds. */
export const materials = (
  [
    ['clamp', '悬垂线夹', 'type-1', 'XGU-5A', '泉城金具', '套', 1],
    ['damper', '防振锤', 'type-1', 'FD-4', '泉城金具', '个', 1],
    ['bolts', '防盗螺栓', 'type-1', 'M16×45', '岱东紧固件', '盒', 50],
    ['insulator', '复合绝缘子', 'type-2', 'FXBW-220/100', '东山电瓷', '支', 1],
    ['belt', '全身式安全带', 'type-3', 'Z-Y', '安行', '条', 1],
    ['detector', '验电器', 'type-3', 'GDY-220', '安行', '支', 1],
  ] as const
).map(([id, materialName, materialType, specification, brand, materialDw, materialNum]) => ({
  id: `wz-${id}`,
  materialName: materialName as string,
  materialType: materialType as string,
  typeName: types.find(type => type.id === materialType)!.name,
  specification: specification as string,
  bpbjModel: specification as string,
  brand: brand as string,
  materialDw: materialDw as string,
  materialNum: materialNum as number,
}))
export const materialOf = (id?: string) => materials.find(material => material.id === id)

/** The printed labels, by their serial from 1: 1 to 9 are for cargo spaces, 10 to 40 on items, from 41 on free. */
export const code = (serial: number) => ({
  id: createHash('md5').update(`label ${serial}`).digest('hex'),
  name: `BM20260301${String(serial).padStart(5, '0')}`,
})
export const codes = Array.from({ length: 52 }, (_, at) => code(at + 1))
export const codeOf = (id?: string) => codes.find(one => one.id === id)
/** What a label's QR picture says. */
export const labelText = (serial: number) => `${code(serial).id},${code(serial).name}`
/** What the QR picture says by which a person is known. */
export const personCode = (id: string) => `person:${id}`

interface Space {
  id: string
  msId: string
  csName: string
  bRow: number
  bColumn: number
  codeId?: string
  length?: string
  width?: string
  height?: string
  remark?: string
}
/**
 * One item. It lies in a cargo space for as long as it has a `spaceId`. What its codes mean stands at `MaterialRecord`
 * in src/domain/material/labels.ts.
 */
export interface Unit {
  mcrId: string
  materialId: string
  codeId?: string
  spaceId?: string
  /** The cargo space of its last inbound. */
  laidIn?: string
  mcrDFlag?: number
  mcrMFlag?: string
  useFlag?: string
  checkFlag: string
  /** "02" when it is issued by sub-materials, of which `subKcNum` are left. */
  sType: string
  materialNum: number
  subKcNum: number
  pDate?: number
  sdNo?: string
  remark?: string
}
/** An item, or `count` of its sub-materials, that has left the store. Its id is the `ckId` of the holdings. */
interface Issue {
  id: string
  mcrId: string
  count: number
  sub: boolean
  operater: string
  time: number
  /** The requisition, its line and the plan of that line; a quick outbound has none until it is applied for. */
  rId?: string
  requisitionInfoId?: string
  maaId?: string
  isDamaged?: string
  isDamagedRemark?: string
}
/** Who holds what was issued. A holding that has ended has its `endUseTime`. */
export interface Holding {
  id: string
  ckId: string
  mcrId: string
  cUser: string
  /** How many sub-materials; absent for a whole item. */
  sMNum?: number
  endUseTime?: string
  /** Who has registered its use. */
  registrant?: string
}
interface RequisitionLine {
  id: string
  mId: string
  /** Applied for. */
  rNum: number
  /** What the approver has granted, by the area that it is drawn from. */
  plans: { maaId: string; wId: string; pNum: number }[]
}
export interface Requisition {
  id: string
  materialCode: string
  /** What it is for. */
  rootName: string
  applicant: string
  applyTime: number
  lines: RequisitionLine[]
  /** Absent until it is approved; then "01" while it waits for the store, and "03" when all is issued. */
  provideStatus?: '01' | '03'
  /** Of an issued one: "02" until the applicant has signed for it, then "01". */
  signStatus?: '01' | '02'
}

/** The one stock that all answers about materials read and change: what is issued is no longer there. */
export const stock = part(() => ({
  spaces: [] as Space[],
  units: [] as Unit[],
  issues: [] as Issue[],
  holdings: [] as Holding[],
  /** The newest first. */
  requisitions: [] as Requisition[],
}))

// ---- reading --------------------------------------------------------------------------------------------------

export const unitOf = (world: World, mcrId?: string) => stock(world).units.find(unit => unit.mcrId === mcrId)
export const unitByCode = (world: World, id?: string) => stock(world).units.find(unit => id && unit.codeId === id)
export const spaceOf = (world: World, id?: string) => stock(world).spaces.find(space => space.id === id)
export const spaceByCode = (world: World, id?: string) => stock(world).spaces.find(space => id && space.codeId === id)
export const isFree = (world: World, id?: string) => !!codeOf(id) && !unitByCode(world, id) && !spaceByCode(world, id)

/** A cargo space with its shelf and area, as the pickers are told of it. */
export function placeOf(world: World, spaceId?: string) {
  const space = spaceOf(world, spaceId)
  if (!space) return
  const shelf = shelves.find(shelve => shelve.msId === space.msId)!
  return {
    ...shelf,
    areaName: areas.find(area => area.id === shelf.mwaId)!.name,
    spaceId: space.id,
    csName: space.csName,
  }
}
/** The items of a material that lie in store, in one area or in any. */
export const inStore = (world: World, materialId?: string, mwaId?: string) =>
  stock(world).units.filter(
    unit =>
      unit.materialId === materialId &&
      unit.useFlag === '06' &&
      (!mwaId || placeOf(world, unit.spaceId)?.mwaId === mwaId),
  )
/** How much can be issued of these items: one that goes by sub-materials counts as those. */
export const amountOf = (units: Unit[]) =>
  units.reduce((sum, unit) => sum + (unit.sType === '02' ? unit.subKcNum : 1), 0)

/** The material record of an item. */
export function recordOf(world: World, { materialId, codeId, spaceId: _, laidIn: _laidIn, ...unit }: Unit) {
  const ckId = stock(world).issues.findLast(one => one.mcrId === unit.mcrId)?.id
  return { ...materialOf(materialId)!, ...unit, mdId: codeId, mdName: codeOf(codeId)?.name, ckId }
}
export const issuedOf = (world: World, maaId: string) =>
  stock(world).issues.reduce((sum, one) => sum + (one.maaId === maaId ? one.count : 0), 0)

// ---- changing -------------------------------------------------------------------------------------------------

/** A new item, with a label or without; it is not in store yet. */
export function addUnit(world: World, materialId: string, more: Partial<Unit> = {}) {
  const { units } = stock(world)
  const materialNum = more.materialNum ?? materialOf(materialId)!.materialNum
  const sType = materialNum > 1 ? '02' : '01'
  const unit: Unit = {
    mcrId: `mcr-${units.length + 1}`,
    materialId,
    checkFlag: '01',
    sType,
    materialNum,
    subKcNum: materialNum,
  }
  units.push(Object.assign(unit, more))
  return unit
}
/** `mcrMFlag` says by which kind of inbound; "040" is that of scrap. */
export function takeIn(unit: Unit, spaceId: string, mcrMFlag = '010') {
  return Object.assign(unit, {
    spaceId,
    laidIn: spaceId,
    mcrMFlag,
    mcrDFlag: 1,
    checkFlag: '01',
    useFlag: mcrMFlag === '040' ? '02' : '06',
  })
}
/** The `useFlag` of an item that has gone out for use, inspection, repair or scrap. */
const useFlagAfter = { '050': '01', '060': '04', '070': '03', '080': '02' }
/** A whole item leaves its cargo space: for use, inspection, repair or scrap. */
export function takeOut(unit: Unit, mcrMFlag: keyof typeof useFlagAfter) {
  return Object.assign(unit, { spaceId: undefined, mcrMFlag, checkFlag: '01', useFlag: useFlagAfter[mcrMFlag] })
}
/**
 * Issues an item for use, or with `sub` a `count` of its sub-materials. When this meets all plans of its requisition,
 * the requisition is marked as issued.
 */
export function issue(world: World, unit: Unit, how: Partial<Issue> & Pick<Issue, 'operater'>) {
  const { issues, requisitions } = stock(world)
  const made: Issue = {
    id: `ck-${issues.length + 1}`,
    mcrId: unit.mcrId,
    count: 1,
    sub: false,
    time: Date.now(),
    ...how,
  }
  issues.push(made)
  if (made.sub) Object.assign(unit, { subKcNum: unit.subKcNum - made.count, mcrDFlag: 6 })
  else takeOut(unit, '050')
  const served = requisitions.find(requisition => requisition.id === made.rId)
  if (served?.lines.every(line => line.plans.every(plan => issuedOf(world, plan.maaId) >= plan.pNum))) {
    Object.assign(served, { provideStatus: '03', signStatus: '02' })
  }
  return made
}
/** Puts what was issued into somebody's hands. */
export function hold(world: World, { id: ckId, mcrId, sub, count }: Issue, cUser: string) {
  const { holdings } = stock(world)
  const made: Holding = { id: `lz-${holdings.length + 1}`, ckId, mcrId, cUser, sMNum: sub ? count : undefined }
  holdings.push(made)
  return made
}
/** A requisition that is approved as it was applied for, each line from one area. */
export function addRequisition(
  world: World,
  head: Pick<Requisition, 'applicant' | 'rootName'> & Partial<Requisition>,
  lines: [mId: string, count: number, wId: string][],
) {
  const { requisitions } = stock(world)
  const id = `ly-${requisitions.length + 1}`
  const made: Requisition = {
    id,
    materialCode: `LYCB2026${String(requisitions.length + 1).padStart(4, '0')}`,
    applyTime: Date.now(),
    provideStatus: '01',
    lines: lines.map(([mId, rNum, wId], at) => ({
      id: `${id}-${at + 1}`,
      mId,
      rNum,
      plans: [{ maaId: `maa-${id}-${at + 1}`, wId, pNum: rNum }],
    })),
    ...head,
  }
  requisitions.unshift(made)
  return made
}

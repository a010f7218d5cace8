/*
 * Fills a new world with a store that is already in use. The order matters: cargo spaces come
 * first, then the labelled units, and then the requisitions, which find their units by label. The
 * requisitions are left at different stages, from signed for to merely applied for, so that each
 * stage has something to show.
 */
import { extendWorld, type World } from '../world'
import { addRequisition, addUnit, code, hold, issue, stock, takeIn, unitByCode } from './stock'

const day = 86_400_000

/** The cargo space `cs-N` bears label N. */
const spaces: [msId: string, csName: string, bRow: number, bColumn: number][] = [
  ['shelf-1', 'A-1-1', 1, 1],
  ['shelf-1', 'A-1-2', 1, 2],
  ['shelf-1', 'A-2-1', 2, 1],
  ['shelf-3', 'C-1-1', 1, 1],
  ['shelf-3', 'C-1-2', 1, 2],
  ['shelf-4', '报废-1-1', 1, 1],
]
/** Items by the serials of their labels; those without a cargo space are bound and wait to be taken in. */
const items: [from: number, to: number, materialId: string, spaceId?: string][] = [
  [11, 14, 'wz-clamp', 'cs-1'],
  [15, 20, 'wz-damper', 'cs-2'],
  [21, 22, 'wz-bolts', 'cs-2'],
  [23, 26, 'wz-insulator', 'cs-3'],
  [27, 31, 'wz-belt', 'cs-4'],
  [32, 35, 'wz-detector', 'cs-5'],
  [36, 37, 'wz-clamp'],
  [38, 40, 'wz-insulator'],
]

/** A requisition of some days ago, issued from the items with these labels. The returned function signs for it. */
function issued(
  world: World,
  applicant: string,
  rootName: string,
  days: number,
  taken: [serial: number, subs?: number][],
) {
  // The `!` relies on each serial having been bound to a unit by the loop over `items` beforehand.
  const units = taken.map(([serial]) => unitByCode(world, code(serial).id)!)
  const time = Date.now() - days * day
  const requisition = addRequisition(
    world,
    { applicant, rootName, applyTime: time },
    units.map((unit, at) => [unit.materialId, taken[at][1] ?? 1, taken[at][0] < 27 ? 'area-1' : 'area-2']),
  )
  // Lines, units and `taken` are matched by position, so their order must stay the same. Only the
  // first plan of a line is used.
  const issues = requisition.lines.map(({ id, rNum, plans: [{ maaId }] }, at) => {
    const line = { rId: requisition.id, requisitionInfoId: id, maaId }
    // A second number in `taken` means part of a unit: [22, 10] issues 10 with `sub` true, whereas
    // [31] issues 1 with `sub` false.
    return issue(world, units[at], { ...line, count: rNum, sub: !!taken[at][1], operater: 'u-tianjing', time })
  })
  // Holdings begin only here, so a requisition whose function is not called stays issued but
  // unsigned.
  return function signFor() {
    requisition.signStatus = '01'
    for (const one of issues) hold(world, one, applicant)
  }
}

extendWorld(world => {
  for (const [at, [msId, csName, bRow, bColumn]] of spaces.entries()) {
    const size = { length: '120', width: '60', height: '50' }
    // Positions start at 0 and labels at 1, so the first space is `cs-1` with label 1.
    stock(world).spaces.push({ id: `cs-${at + 1}`, msId, csName, bRow, bColumn, codeId: code(at + 1).id, ...size })
  }
  for (const [from, to, materialId, spaceId] of items) {
    for (let serial = from; serial <= to; serial++) {
      const pDate = new Date(2025, 3, 5).getTime()
      const unit = addUnit(world, materialId, { codeId: code(serial).id, pDate, sdNo: `SB${1000 + serial}` })
      if (spaceId) takeIn(unit, spaceId)
    }
  }
  issued(world, 'u-zhaolei', '泰泉I线登塔检查', 9, [[31], [20], [22, 10]])()
  issued(world, 'u-zhouqiang', '泉东线停电检修', 6, [[35], [26]])()
  // The returned function is deliberately not called: these goods are issued and still wait for
  // the signature.
  issued(world, 'u-zhaolei', '泰泉I线更换线夹', 2, [[14]])
  addRequisition(world, { applicant: 'u-zhaolei', rootName: '泰泉I线特巡', applyTime: Date.now() - day }, [
    ['wz-belt', 1, 'area-2'],
  ])
  addRequisition(world, { applicant: 'u-zhouqiang', rootName: '泉东线消缺' }, [
    ['wz-clamp', 1, 'area-1'],
    ['wz-damper', 2, 'area-1'],
    ['wz-bolts', 12, 'area-1'],
  ])
})

/*
 * Ties codes to items and cargo spaces and looks both up by what was scanned. Where a code is
 * bound to a unit or space, `isFree` is asked first, so that one code does not lead to two things.
 * `bind` creates units for one code or a whole batch, while the lookups join a unit with its
 * material, place, last issue and holder. Lookups take a code or an id, and several answer with a
 * bare status when nothing is found.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part, teams, type World } from '../world'
import {
  addUnit,
  amountOf,
  areas,
  codeOf,
  codes,
  inStore,
  isFree,
  materialOf,
  materials,
  placeOf,
  recordOf,
  shelves,
  spaceByCode,
  spaceOf,
  stock,
  types,
  type Unit,
  unitByCode,
  unitOf,
} from './stock'

/** Labels that were given to the row of a shelf, many at once. */
const labelledRows = part(() => [] as Record<string, string>[])

addMenus('物资仓储', 1175, ['编码绑定', 'scanList'], ['新增货位', 'cargoSpace'])
addMenus('物资仓储', 1199, ['批量货位', 'cargoBatch'], ['扫码识别', 'scanInfo'])
addMenus('物资申请', 1249, ['扫码识别', 'scanInfo'])

/** An empty list is answered by status "1" alone. */
const listed = (rows: unknown[]) => (rows.length ? yes(rows) : { status: '1' })

/**
 * Binds all codes or none. The batch request ends its list with a comma: "a,b," splits into a, b
 * and an empty piece, and the last piece is cut off before it gets here. The fields not named in
 * the pattern stay in `by`, which is read only for the creator.
 */
function bind(world: World, ids: string[], { mId, pDate, sub, subNum, sdNo, remark, ...by }: Record<string, string>) {
  // The set catches a code listed twice in one batch. `isFree` would pass both, as nothing has
  // been bound yet. An empty list gives 0 and counts as not free.
  const free = ids.length && new Set(ids).size === ids.length && ids.every(id => isFree(world, id))
  // `subNum` must be at least 1 even when `sub` is not "true". Missing or unreadable text becomes
  // NaN, which fails the comparison and is refused.
  if (!free || !materialOf(mId) || !by['createBy.id'] || !(Number(subNum) >= 1)) return no('参数错误', '1')
  // With a time and no zone the text is read as local midnight. A date alone would be read as UTC
  // and could fall on another local day.
  const made = pDate ? new Date(`${pDate}T00:00`).getTime() : undefined
  // `sub` is text, so only "true" counts: with `subNum` "50" that gives 50, and "false" gives 1.
  const materialNum = sub === 'true' ? Number(subNum) : 1
  for (const codeId of ids) addUnit(world, mId, { codeId, pDate: made, materialNum, sdNo, remark })
  return yes(true)
}

/** Why an item cannot serve a requisition: none of its material is left, or it lies in another area. */
function outboundRefusal(world: World, sId: string, materialId: string, unit?: Unit) {
  // An unknown requisition yields no lines and so no plans, which makes any item that has a place
  // fail the area test below.
  const lines = stock(world).requisitions.find(requisition => requisition.id === sId)?.lines ?? []
  const plans = lines.filter(line => line.mId === materialId).flatMap(line => line.plans)
  // Comes before the area test, so status "3" wins when both reasons apply.
  if (!amountOf(inStore(world, materialId))) return { status: '3' }
  const place = placeOf(world, unit?.spaceId)
  // An item without a place skips this test. One plan for the item's area is enough, and no return
  // value means that nothing speaks against it.
  if (place && !plans.some(plan => plan.wId === place.mwaId)) return { status: '2' }
}

const stored = (world: World, unit: Unit) => ({
  material: recordOf(world, unit),
  mCId: unit.mcrId,
  dName: codeOf(unit.codeId)?.name,
})

export const answers: Answers = {
  'GET /Material/checkQrCode': ({ id }, world) => isFree(world, id),
  'GET /Material/getMaterialIdByQrCode': ({ cId }, world) => unitByCode(world, cId)?.materialId ?? '',
  'GET /Material/getEwmIdByDname': ({ dName }) => codes.find(code => code.name === dName)?.id ?? '',
  'GET /Material/getMaterialInfoById'({ id, mdId, mcrId, sId }, world) {
    const unit = unitByCode(world, mdId) ?? unitOf(world, mcrId)
    // An item that was named must exist and be of the material `id`. If neither a code nor an item
    // id was given, the material alone is looked up.
    if (!materialOf(id) || ((mdId || mcrId) && unit?.materialId !== id)) return { status: '1' }
    // A refusal is an object and ends the chain. Only undefined lets the answer with the record
    // through.
    return (sId && outboundRefusal(world, sId, id, unit)) || yes(unit ? recordOf(world, unit) : materialOf(id))
  },
  'GET /Material/getSubMaterialInfo'(asked, world) {
    const space = spaceByCode(world, asked['cargoQrcode.id'])
    // The scanned code may belong to a cargo space. Then the first unit of `sType` "02" in it is
    // taken, otherwise the code or id must name the unit itself.
    const unit = space
      ? stock(world).units.find(one => one.spaceId === space.id && one.sType === '02')
      : (unitByCode(world, asked.twoCodeId) ?? unitOf(world, asked.mCId))
    // This also refuses a unit that lies in no space, which the lookup of `csName` below depends
    // on.
    if (unit?.sType !== '02' || !unit.spaceId) return { status: '1' }
    const { material, mCId } = stored(world, unit)
    const { csName } = spaceOf(world, unit.spaceId)!
    return yes({ material, mCId, mName: material.materialName, csName, sMNum: unit.subKcNum })
  },

  'GET /Material/findTypeList': () => yes(types),
  'GET /Material/findWzNamesList': ({ materialType }) =>
    yes(materials.filter(material => material.materialType === materialType)),
  'GET /Material/saveQrCodeRelation': (asked, world) => bind(world, [asked.cId], asked),
  'GET /Material/saveQrCodeRelationBatch': (asked, world) =>
    bind(world, asked.cId?.split(',').slice(0, -1) ?? [], asked),
  'GET /Material/appChangeQrCode'({ id = '' }, world) {
    // `id` carries two codes, the present one and its successor, as "old,new".
    const [old, next] = id.split(',')
    const unit = unitByCode(world, old)
    if (!unit || !isFree(world, next)) return ''
    // Only the code changes. The unit keeps its `mcrId`, so holdings and issues that refer to it
    // stay valid.
    unit.codeId = next
    return unit.mcrId
  },

  'GET /Material/findAreaList': ({ bfCheck }) =>
    yes(areas.filter(area => !bfCheck || area.scrap === (bfCheck === '1')).map(({ id, name }) => ({ id, name }))),
  'GET /Material/findShelvList': ({ mwaId }) => listed(shelves.filter(shelf => shelf.mwaId === mwaId)),
  'GET /Material/findSpaceList': ({ msId }, world) =>
    listed(
      stock(world).spaces.flatMap(space => (space.msId === msId ? { spaceId: space.id, csName: space.csName } : [])),
    ),
  'GET /Material/getCargoSpaceInfo'({ id, qrCode }, world) {
    const space = spaceOf(world, id) ?? spaceByCode(world, qrCode)
    if (!space) return { status: '1' }
    const { shelvesName, mwaId, areaName } = placeOf(world, space.id)!
    return yes({ ...space, bShelves: { shelvesName, bWarehouseArea: { id: mwaId, name: areaName } } })
  },
  'GET /Material/checkLocation': ({ 'bShelves.id': msId, bRow, bColumn }, world) =>
    yes(!stock(world).spaces.some(space => space.msId === msId && space.bRow === +bRow && space.bColumn === +bColumn)),
  'GET /Material/saveCargoSpace'(asked, world) {
    const { id, 'bShelves.id': msId, qrCode: codeId, csName, bRow, bColumn, length, width, height, remark } = asked
    // Checked before the two branches part, because both a new space and an existing one receive
    // this code.
    if (!isFree(world, codeId)) return no('保存失败，二维码不可用', '1')
    const space = spaceOf(world, id)
    // A known id only gets the new code. The name, position and measures in the request are
    // ignored.
    if (space) space.codeId = codeId
    else if (!csName || !shelves.some(shelf => shelf.msId === msId)) return no('保存失败，参数错误', '1')
    else {
      // Row and column are stored as numbers because `checkLocation` compares them strictly with
      // numbers. Stored as text, a taken position would look free.
      const place = { msId, bRow: Number(bRow), bColumn: Number(bColumn) }
      stock(world).spaces.push({ id: world.newId(), ...place, csName, codeId, length, width, height, remark })
    }
    return yes(true)
  },
  'POST /Material/test'(asked, world) {
    const isValid = shelves.some(shelf => shelf.msId === asked['bShelves.id']) && !!asked.qrCode
    // Keeps the request as it came and creates no cargo spaces from it.
    if (isValid) labelledRows(world).push(asked)
    return yes(isValid)
  },

  'GET /Material/getMaterialInfo': ({ csId }, world) =>
    yes(stock(world).units.flatMap(unit => (unit.spaceId === csId && unit.codeId ? stored(world, unit) : []))),
  'GET /Material/getMaterialInfoRK'({ mCId }, world) {
    const unit = unitOf(world, mCId)
    if (!unit) return { status: '1' }
    // The place comes from `laidIn` and not from `spaceId`, which the other lookups here use. If
    // there is none, the answer still succeeds with the place fields undefined.
    const place = placeOf(world, unit.laidIn)
    return yes({
      csId: place?.spaceId,
      csName: place?.csName,
      mAreaId: place?.mwaId,
      mArea: place?.areaName,
      sdNo: unit.sdNo,
    })
  },
  'GET /Material/getMaterialInfoCK'({ mCId }, world) {
    const { issues, holdings, requisitions } = stock(world)
    const last = issues.findLast(issue => issue.mcrId === mCId)
    if (!last) return { status: '1' }
    // A transfer adds its copy at the end of the list, so the last holding of the outbound shows
    // the latest holder. Ended ones count too, which is how the registrant of a finished use
    // appears.
    const held = holdings.findLast(holding => holding.ckId === last.id)
    // The empty default lets a holding without a registrant pass through.
    const nameOf = (id = '') => world.person(id)?.empName
    return yes({
      rootName: requisitions.find(requisition => requisition.id === last.rId)?.rootName,
      materialLzRecords: held && { cUserName: nameOf(held.cUser), registrantName: nameOf(held.registrant) },
    })
  },

  'POST /Material/updateMessPushStatus': () => yes(true, '1'),
  'POST /MaterialTwo/getMaterialMenu': () =>
    yes({ officeList: Object.values(teams).map(({ id, name }) => ({ id, name })) }),
}

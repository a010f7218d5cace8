/*
 * Lists the printable codes of the world in four groups: item labels, cargo space labels, blank
 * labels and people. Each row holds the text of the code first and then captions; a label that has
 * no unit or no place is dropped by returning an empty array to `flatMap`.
 */
import { addCodes } from '../codes'
import { codes, isFree, materialOf, personCode, placeOf, spaceByCode, stock, type Unit, unitByCode } from './stock'
import type { World } from '../world'

const text = ({ id, name }: (typeof codes)[number]) => `${id},${name}`
const uses: Record<string, string> = { '01': '已出库', '02': '已报废', '03': '维修中', '04': '检测中', '05': '已使用' }

/**
 * An issued unit is shown with its holder, taken from the latest holding not yet ended. If there
 * is none, '01' falls through to the plain text in `uses`; an unlisted flag reads as waiting.
 */
function whereIs(world: World, { mcrId, spaceId, useFlag = '' }: Unit) {
  const holder = stock(world).holdings.findLast(holding => holding.mcrId === mcrId && !holding.endUseTime)
  if (useFlag === '06') return `在库 ${placeOf(world, spaceId)?.csName}`
  if (useFlag === '01' && holder) return `${world.person(holder.cUser)?.empName}持有`
  return uses[useFlag] ?? '待入库'
}

addCodes('物资标签', world =>
  codes.flatMap(code => {
    const unit = unitByCode(world, code.id)
    return unit ? [[text(code), materialOf(unit.materialId)!.materialName, whereIs(world, unit), code.name]] : []
  }),
)
addCodes('货位标签', world =>
  codes.flatMap(code => {
    const place = placeOf(world, spaceByCode(world, code.id)?.id)
    return place ? [[text(code), `${place.areaName} ${place.csName}`, code.name]] : []
  }),
)
addCodes('空白标签', world => codes.filter(code => isFree(world, code.id)).map(code => [text(code), code.name]))
addCodes('人员二维码', world => world.people.map(person => [personCode(person.id), person.empName, person.loginName]))

/*
 * Serves the names of tower parts to photograph, and the towers and part codes of structures that
 * carry two circuits.
 */
import { type Answers, type Handler, page, yes } from '../answers'
import type { World } from '../world'

/**
 * The id is the position in this string, counted from 1, so a name inserted early shifts the later
 * ids. The codes in ttshPartList rely on 2 being 绝缘子串 and 4 being 跳线.
 */
const library =
  '塔全貌 绝缘子串 基础 跳线 塔头 塔身 杆号牌 左侧地线挂点 右侧地线挂点 导线端挂点 横担端挂点 防振锤 大号侧通道 小号侧通道'
    .split(' ')
    .map((partName, index) => ({ id: String(index + 1), partName }))

const findPartLibrary: Handler = ({ pageIndex, partName = '', towerId }, world) => {
  // For an unknown tower this fails on each part, so the answer is an empty list, not a refusal.
  const found = library.filter(part => world.tower(towerId) && part.partName.includes(partName))
  return yes(page(found, pageIndex, 8).t.list, '1')
}
function circuits(world: World, id: string) {
  const others = world.tower(id)?.ttshIds.split(',') ?? []
  // The tower asked for comes first, then its partners; unknown ids drop out.
  return [id, ...others].flatMap(one => world.tower(one) ?? [])
}

export const answers: Answers = {
  'GET /patrolRecord/findPartLibrary': findPartLibrary,
  'GET /autoFlight/ttshTowerList': ({ lineTowerId }, world) =>
    yes(circuits(world, lineTowerId).map(tower => ({ lineTowerId: tower.id, lineTowerName: tower.towerName }))),
  // on a shared structure the insulators belong to the 220kV line, and the jumper to the other
  'GET /autoFlight/ttshPartList': ({ towerIdsArr = '' }) =>
    yes(towerIdsArr.split(',').flatMap(id => (id ? { partCode: id.startsWith('l-qd') ? '2' : '4' } : []))),
}
export const cloudAnswers: Answers = { 'GET /autoflight/app/towerParts/findPartLibrary': findPartLibrary }

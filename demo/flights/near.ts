/*
 * Answers requests for towers near the phone and for towers named by id. Towers are picked from
 * the world by distance or by id, then shaped by offered, or by routed, which adds GPS fields and
 * a route for point flights. Nothing is stored here, so a request builds its rows afresh from the
 * world.
 */
import { type Answers, yes } from '../answers'
import { getMachine, routeAround } from '../offline/downloads'
import type { Tower, World } from '../world'

const offered = (tower: Tower) => {
  const { id, lineId, lineName, towerName, towerNo, jdgps, wdgps, orders, towerProp, ttshFlag, ttshIds } = tower
  const side = lineId === 'l-qd' ? '1' : '2'
  // Only a tower with ttshFlag 1 gets a side; for others the field stays undefined.
  const ttshSide = ttshFlag === '1' ? side : undefined
  return {
    id,
    lineId,
    lineName,
    towerName,
    towerNo,
    jdgps,
    wdgps,
    orders,
    towerProp,
    ttshFlag,
    ttshIds,
    ttshSide,
    voltageGrade: `${tower.voltageGrade}kV`,
  }
}
const routed = (tower: Tower) => ({
  ...offered(tower),
  towerId: tower.id,
  longitude_gps: tower.jdgps,
  latitude_gps: tower.wdgps,
  pointList: routeAround(tower, '').pointList,
})
/** A page of the thirty towers nearest to the phone. */
function nearest(world: World, { currentPage, longitudeBaidu, latitudeBaidu }: Record<string, string>) {
  // Pages hold twelve towers and stop at thirty in all: page 3 takes 24 to 30, so six rows, and
  // page 4 starts at 36 and is empty.
  const from = (Number(currentPage) - 1) * 12
  return world.towers
    .map(tower => ({ tower, metres: world.metresTo(tower.id, latitudeBaidu, longitudeBaidu) }))
    .sort((a, b) => a.metres - b.metres)
    .slice(from, Math.min(from + 12, 30))
    .map(({ tower }) => tower)
}
/**
 * Ids the world does not know are dropped without an error, so the result can be shorter than the
 * list asked for.
 */
const named = (world: World, ids: string) => ids.split(',').flatMap(id => world.tower(id) ?? [])

export const answers: Answers = {
  'GET /autoFlight/getMachine': getMachine,
  'GET /machine/chooseTowerForWurenji': (params, world) => yes(nearest(world, params).map(offered)),
  'GET /autoFlight/getPointFlightTower': (params, world) =>
    yes((params.towerIds ? named(world, params.towerIds.replaceAll("'", '')) : nearest(world, params)).map(routed)),
  'GET /machine/getTowerInfos': ({ id }, world) => ({ towerList: named(world, id).map(offered) }),
}

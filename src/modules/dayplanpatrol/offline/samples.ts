/*
 * Supplies what the offline patrol screens need to be opened as samples: a user with downloaded
 * data, and params where a screen takes them.
 */
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const lineman = { as: 'liwei', downloaded: true } as const
/**
 * Built from the world's tower, whose numeric coordinates become strings here; the tower must
 * exist there.
 */
function firstTower(world: World) {
  const { id, towerName, towerNo, lineId, lineName, wdgps, jdgps } = world.tower('l-qd-001')!
  const place = { latitude_gps: String(wdgps), longitude_gps: String(jdgps) }
  const plan = { id: 'dp-1-001', dayTaskId: 'dp-1', planType: '1' }
  return { item: { ...plan, tower_id: id, towerName, towerNo, lineId, lineName, ...place } }
}

export const samples: Samples<typeof screens> = {
  rgDayTask_offline: lineman,
  rgDayTaskTowers_offline: { ...lineman, params: { item: { id: 'dp-1', planType: '1', type: '1' } } },
  rgQianDao_offline: { ...lineman, params: firstTower },
}

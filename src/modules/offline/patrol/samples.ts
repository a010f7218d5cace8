/*
 * Supplies what each offline patrol screen is opened with in the demo and in tests: the user, the
 * parameters and, for the history, a stored visit. The keys must be those of `screens`, which the
 * type enforces.
 */
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const lineman = { as: 'liwei', downloaded: true } as const
/**
 * Resolved only when a world is passed in. An id that this world lacks throws here.
 */
const at = (id: string) => (world: World) => {
  const { towerName, towerNo, lineId, wdgps, jdgps } = world.tower(id)!
  const place = { latitude_gps: String(wdgps), longitude_gps: String(jdgps) }
  return { qianDaoTowerParams: { id, tower_name: towerName, tower_no: towerNo, line_id: lineId, ...place } }
}
const day = '2026-12-24'
const visit = { opobjid: 'l-qd-005', opobjname: '220kV泉东线005号杆塔', op_type: '0', opstatus: '2', remark: '1' }

export const samples: Samples<typeof screens> = {
  qianDaoTaskList_offline: lineman,
  riChangXunShi_offline: lineman,
  qianDao_offline: { ...lineman, params: at('l-qd-005') },
  qianDao_tdkh_offline: { ...lineman, params: at('l-qd-001') },
  lishijilu_offline: { ...lineman, rows: { olvu_job_op: [{ opid: 'old-1', intime: `${day} 09:12:00`, ...visit }] } },
  lishiDetail_offline: { ...lineman, params: { item: { intime: day, nums: 1 } } },
  xunshiList_offline: lineman,
}

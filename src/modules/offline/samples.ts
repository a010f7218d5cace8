import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const lineman = { as: 'liwei', downloaded: true } as const
const at = (id: string) => (world: World) => {
  const { towerName, towerNo, lineId, wdgps, jdgps } = world.tower(id)!
  const place = { latitude_gps: String(wdgps), longitude_gps: String(jdgps) }
  return { qianDaoTowerParams: { id, tower_name: towerName, tower_no: towerNo, line_id: lineId, ...place } }
}
const day = '2026-12-24'
const visit = { opobjid: 'l-qd-005', opobjname: '220kV泉东线005号杆塔', op_type: '0', opstatus: '2', remark: '1' }
const towerName = '220kV泉东线002号杆塔'
const atTower = { as: 'liwei', params: { item: { id: 'l-qd-002', tower_name: towerName, line_id: 'l-qd' } } }
const tower = { id: 'l-qd-002', towerName, lineId: 'l-qd' }
const stored = { id: 'd1', form: { tower, keys: '', entity: {}, recordRemarks: 'B相绝缘子伞裙破损' } }
const storedRow = { OLVU_DANGER_RECORD: [{ id: stored.id, recordTower: tower.id }] }
const names = { sdssStr: '线路本体', sbbjStr: '伞裙', fxlxStr: '破损', fxbxStr: '伞裙破损1片' }

export const samples: Samples<typeof screens> = {
  offlineIndex: { as: 'liwei' },
  offLine: { as: 'liwei' },

  offLineData: lineman,
  xunshiPlan_offline: { ...lineman, params: { item: '1' } },
  xunshiPlan_offlineDetail: { ...lineman, params: { item: { id: 'dp-1', name: '220kV泉东线001-004号正常巡视' } } },
  jsjdPlan_offline: lineman,
  jsjdTowers_offlineDetail: { ...lineman, params: { item: { id: 'jd-1', name: '220kV泉东线接地电阻检测' } } },
  offJgbData: lineman,

  qianDaoTaskList_offline: lineman,
  riChangXunShi_offline: lineman,
  qianDao_offline: { ...lineman, params: at('l-qd-005') },
  qianDao_tdkh_offline: { ...lineman, params: at('l-qd-001') },
  lishijilu_offline: { ...lineman, rows: { olvu_job_op: [{ opid: 'old-1', intime: `${day} 09:12:00`, ...visit }] } },
  lishiDetail_offline: { ...lineman, params: { item: { intime: day, nums: 1 } } },
  xunshiList_offline: lineman,
  uavTour_offline: { ...lineman, params: { item: '1' } },

  defectsReport_offline: atTower,
  defectsReportYJ_offline: atTower,
  defectsUpgradesReport_offline: atTower,
  defectsChange_offline: { as: 'liwei', params: { edition: 'plain', stored }, rows: storedRow },
  serchKeys_offline: { as: 'liwei', params: { keys: '绝缘子 破损' } },
  defectsDetail_offline: { params: { item: { id: 'd1', towerName, recordRemarks: 'B相绝缘子伞裙破损', ...names } } },

  suiShouPaiDetails_offline: { params: { item: 'spot-1' } },
}

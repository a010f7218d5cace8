import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const towerName = '220kV泉东线001号杆塔'
const plan = { id: 'dp-1', name: '220kV泉东线001-004号正常巡视', planType: '1', planTowerNums: 4, cTowerNums: 0 }
const planTower = { id: 'l-qd-001', towerId: 'l-qd-001', towerName, opstatus: '-1' }

const lineman = { as: 'liwei', downloaded: true } as const
function firstTower(world: World) {
  const { id, towerName, towerNo, lineId, lineName, wdgps, jdgps } = world.tower('l-qd-001')!
  const place = { latitude_gps: String(wdgps), longitude_gps: String(jdgps) }
  const ofPlan = { id: 'dp-1-001', dayTaskId: 'dp-1', planType: '1' }
  return { item: { ...ofPlan, tower_id: id, towerName, towerNo, lineId, lineName, ...place } }
}
const visit = (no: string, hour: string) => ({
  opid: `waiting-${no}`,
  opuserid: 'u-liwei',
  opobjid: `l-qd-${no}`,
  opobjname: `220kV泉东线${no}`,
  opstatus: '2',
  intime: `2026-12-24 ${hour}:05:00`,
  outtime: `2026-12-24 ${hour}:32:00`,
})

const faultRegister = { lineId: 'l-qd', lineName: '220kV泉东线', towerNoSt: '003', towerNoEd: '011' }
const item = { id: 'fp-1', patrolNo: 'GZXS-0101', faultRegister }
const order = { id: item.id, fault_id: 'f-1', patrol_no: item.patrolNo, sender_name: '孙浩', status: '0' }
const fault = { id: 'f-1', user_id: 'u-liwei', line_name: '220kV泉东线', tower_no_st: '003', tower_no_ed: '011' }
const submitted = { id: 'fp-9', fault_id: 'f-9', patrol_no: 'GZXS-0109', status: '3', start_time: '2026-12-24 09:10' }
const tower = (no: string) => ({ id: no, patrol_id: submitted.id, tower_id: `l-qd-${no}`, tower_no: no, section: 1 })
const found = { faultFound: '1', spotWeather: '阴', profile: '007号塔B相绝缘子有闪络痕迹。' }

export const samples: Samples<typeof screens> = {
  manualPatrolList: { as: 'liwei' },
  towerPatrol: { as: 'liwei', params: { item: plan } },
  manualPatrolQianDao: { as: 'liwei', params: { qianDaoTowerParams: planTower, whDayTaskItem: plan } },
  jiaoyanTower: { as: 'liwei', params: { item: { towerId: 'l-qd-001', towerName } } },

  rgDayTask_offline: lineman,
  rgDayTaskTowers_offline: { ...lineman, params: { item: { id: 'dp-1', planType: '1', type: '1' } } },
  rgQianDao_offline: { ...lineman, params: firstTower },
  rgJiaoyanTower_offline: { as: 'liwei', params: { item: { id: 'row-1', tower_id: 'l-qd-001', towerName } } },
  rgDangerReport_offline: { as: 'liwei' },
  rgMyXunshiRecord_offline: { as: 'liwei', rows: { olvu_job_op: [visit('061', '09'), visit('062', '10')] } },

  faultPatrolList: { as: 'liwei' },
  faultPatrol: { as: 'liwei', params: { item } },
  faultPatrolDetail: { as: 'liwei', params: { item: { id: 'fp-3' } } },
  faultPatrolList_offline: { as: 'liwei', rows: { olvu_fault_patrol: [order], olvu_fault_register: [fault] } },
  faultPatrol_offline: { as: 'liwei', params: { item } },
  faultPatrolRecord_offline: {
    as: 'liwei',
    rows: { olvu_fault_patrol: [submitted], olvu_fault_register: [{ ...fault, id: submitted.fault_id }] },
  },
  faultPatrolDetail_offline: {
    as: 'liwei',
    params: { item: { id: submitted.id, patrolNo: submitted.patrol_no, ...found } },
    rows: { olvu_patrol_towers: [tower('006'), tower('007')] },
  },
}

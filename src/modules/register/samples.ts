import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const atTower = { item: { id: 'l-qd-002', lineId: 'l-qd', lineName: '220kV泉东线', towerNo: '002' } }
const returned = { item: { id: 'defect-l-qd-006' } }
const tower = { towerId: 'l-qd-002' }
const defect = { item: { id: 'defect-l-qd-002' } }
const hazard = { item: { id: 'hazard-l-qd-002' } }
const task = { id: 'work-l-tq', taskStatus: '3' }
const defects = [
  { id: 'defect-l-tq-002', lineName: '500kV泰泉I线', towerNo: '002', defectContent: '500kV泰泉I线002塔材螺栓缺失3颗' },
]
const patrolled = {
  id: 'hazard-l-qd-012',
  towerId: 'l-qd-012',
  lineName: '220kV泉东线',
  towerNo: '012',
  hazardJaneTopic: '大型机械施工',
  hazardDescription: '220kV泉东线012保护区内有吊车施工',
  hazardLevel: '3',
}

export const samples: Samples<typeof screens> = {
  defectReport: { as: 'zhouqiang', params: atTower },
  dangerReport: { as: 'zhouqiang', params: atTower },
  provinceDefectReport: { as: 'gaolin' },
  provinceDangerReport: { as: 'gaolin', params: atTower },
  defectXg: { as: 'zhouqiang', params: returned },
  hazardXg: { as: 'zhouqiang', params: { item: { id: 'hazard-l-qd-007' } } },
  provinceDefectXg: { as: 'gaolin', params: returned },

  defectsNewList: { params: { item: { id: tower.towerId } } },
  defectHistoryList: { params: tower },
  defectMyDetail: { params: defect },
  defectSh: { params: defect },
  hazardHistoryList: { params: tower },
  hazardMyDetail: { params: hazard },
  hazardSh: { params: hazard },
  provinceDefectHistoryList: { as: 'gaolin', params: tower },
  provinceDefectMyList: { as: 'gaolin' },
  provinceDefectMyDetail: { as: 'gaolin', params: defect },
  provinceDefectShList: { as: 'gaolin' },
  provinceDefectSh: { as: 'gaolin', params: defect },
  provinceHazardHistoryList: { as: 'gaolin', params: tower },
  provinceHazardMyDetail: { as: 'gaolin', params: hazard },
  provinceHazardShList: { as: 'gaolin' },
  provinceHazardSh: { as: 'gaolin', params: hazard },

  wkRepairDefectList: { as: 'zhouqiang', params: { item: task } },
  wkRepair: { as: 'zhouqiang', params: { item: { ...task, defects } } },
  wkEvaluation: { as: 'sunhao', params: { item: task } },
  hazardTourAdd: { params: { item: patrolled } },
  hazardTourDetail: { params: { item: patrolled } },
}

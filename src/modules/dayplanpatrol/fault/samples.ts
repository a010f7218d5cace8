import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const faultRegister = { lineId: 'l-qd', lineName: '220kV泉东线', towerNoSt: '003', towerNoEd: '011' }
const item = { id: 'fp-1', patrolNo: 'GZXS-0101', faultRegister }
const order = { id: item.id, fault_id: 'f-1', patrol_no: item.patrolNo, sender_name: '孙浩', status: '0' }
const fault = { id: 'f-1', user_id: 'u-liwei', line_name: '220kV泉东线', tower_no_st: '003', tower_no_ed: '011' }

export const samples: Samples<typeof screens> = {
  faultPatrolList: { as: 'liwei' },
  faultPatrol: { as: 'liwei', params: { item } },
  faultPatrolDetail: { as: 'liwei', params: { item: { id: 'fp-3' } } },
  faultPatrolList_offline: { as: 'liwei', rows: { olvu_fault_patrol: [order], olvu_fault_register: [fault] } },
  faultPatrol_offline: { as: 'liwei', params: { item } },
}

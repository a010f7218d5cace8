import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const faultRegister = { lineId: 'l-qd', lineName: '220kV泉东线', towerNoSt: '003', towerNoEd: '011' }
const item = { id: 'fp-1', patrolNo: 'GZXS-0101', faultRegister }

export const samples: Samples<typeof screens> = {
  faultPatrolList: { as: 'liwei' },
  faultPatrol: { as: 'liwei', params: { item } },
  faultPatrolDetail: { as: 'liwei', params: { item: { id: 'fp-3' } } },
  faultPatrol_offline: { as: 'liwei', params: { item } },
}

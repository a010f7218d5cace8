import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const plan = { id: 'dp-1', name: '220kV泉东线001-004号正常巡视', planType: '1', planTowerNums: 4, cTowerNums: 0 }
const tower = { id: 'l-qd-001', towerId: 'l-qd-001', towerName: '220kV泉东线001号杆塔', opstatus: '-1' }

export const samples: Samples<typeof screens> = {
  manualPatrolList: { as: 'liwei' },
  towerPatrol: { as: 'liwei', params: { item: plan } },
  manualPatrolQianDao: { as: 'liwei', params: { qianDaoTowerParams: tower, whDayTaskItem: plan } },
}

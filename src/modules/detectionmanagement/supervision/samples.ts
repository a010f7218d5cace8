/*
 * Gives, under the names of the supervision screens, the user and the parameters that a sample of
 * each opens with.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const plan = {
  id: 'jd-1',
  name: '220kV泉东线接地电阻检测',
  projectName: '接地电阻检测',
  planType: '1',
  towerNumbers: 5,
}
const tower = { id: 'l-qd-001', towerId: 'l-qd-001', towerName: '220kV泉东线001号杆塔', lineId: 'l-qd', planType: '1' }

/**
 * The details get a patrolRecordId, as they show a record that exists; the form's tower comes
 * without one.
 */
export const samples: Samples<typeof screens> = {
  jsjdDayPlanList: { as: 'liwei' },
  jsjdDayPlanListOffline: { as: 'liwei', downloaded: true },
  jsjdDayTowerPatrol: { as: 'liwei', params: { item: plan } },
  jsjdDayPatrolJianCe: {
    as: 'liwei',
    params: { item: { ...tower, planDayId: 'jd-1', projectName: plan.projectName } },
  },
  jsjdDayPatrolDetails: {
    as: 'liwei',
    params: { item: { ...tower, planDayId: 'jd-0', patrolRecordId: 'jr-l-qd-005' } },
  },
}

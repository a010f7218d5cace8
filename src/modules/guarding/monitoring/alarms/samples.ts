import type { Samples } from '../../../../../test/samples'
import type { screens } from './screens'

const order = {
  id: 'alarm-1',
  towerId: 'l-qd-021',
  towerNo: '021',
  lineName: '220kV泉东线',
  orderLevel: '3',
  alarmPicPath: '/monitoring/crane.svg',
}
export const samples: Samples<typeof screens> = {
  alarmPatrolList: { as: 'liwei' },
  alarmPatrol: { as: 'liwei', params: { item: order } },
  alarmPatrolDetail: { as: 'liwei', params: { item: order } },
  shenheAlarmOrder: { as: 'sunhao', params: { item: { ...order, id: 'alarm-3' } } },
}

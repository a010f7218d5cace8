import { listed, orders } from '../../../../../demo/monitoring/alarms'
import type { World } from '../../../../../demo/world'
import type { Samples } from '../../../../../test/samples'
import type { screens } from './screens'

const row = (id: string) => (world: World) => ({ item: listed(orders(world).find(order => order.id === id)!) })
export const samples: Samples<typeof screens> = {
  alarmPatrolList: { as: 'liwei' },
  alarmPatrol: { as: 'liwei', params: row('alarm-1') },
  alarmPatrolDetail: { as: 'liwei', params: row('alarm-1') },
  shenheAlarmOrder: { as: 'sunhao', params: row('alarm-3') },
}

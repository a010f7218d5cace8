import { listed, orders } from '../../../../demo/monitoring/alarms'
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const alarm = (id: string) => (world: World) => ({ item: listed(orders(world).find(order => order.id === id)!) })

export const samples: Samples<typeof screens> = {
  transPictureDetail: { params: { equipid: 'cam-l-qd-001' } },
  messagePush: { params: { item: { equipid: 'cam-l-qd-001', filepath: '/monitoring/clear.svg' } } },
  warnPictureDetail: { params: { item: 'warn-1' } },
  warnPictureQrDetail: { params: { item: 'warn-2', messageFlag: '1' } },
  warnDangerDetail: { params: { item: 'warn-3', messageFlag: '1' } },
  alarmPatrolList: { as: 'liwei' },
  alarmPatrol: { as: 'liwei', params: alarm('alarm-1') },
  alarmPatrolDetail: { as: 'liwei', params: alarm('alarm-1') },
  shenheAlarmOrder: { as: 'sunhao', params: alarm('alarm-3') },
  onlineMonitoring: { params: { item: 'jc-1' } },
}

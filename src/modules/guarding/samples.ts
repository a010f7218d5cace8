import { listed, orders } from '../../../demo/monitoring/alarms'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { DayTask } from './duty/requests'
import type { screens } from './screens'

const today = new Date().toLocaleDateString('sv')
const dayTaskItem: DayTask = {
  id: `gp-1@${today}`,
  locationDate: today,
  locationStatus: 2,
  locationStatusStr: '执行中',
  themeId: 'theme-1',
  odl: { id: 'gp-1', locationName: '220kV泉东线001号杆塔' },
  olvuDundianTask: { id: 'gt-1' },
}
const guiZeItem = { id: 'gr-1', ruleName: '全天值守', startTime: '00:00:00', endTime: '23:59:59', shootNum: 2 }
const task = { id: 'gt-1', taskName: '泉东线外破蹲守' }
const alarm = (id: string) => (world: World) => ({ item: listed(orders(world).find(order => order.id === id)!) })

export const samples: Samples<typeof screens> = {
  dunShouList: { as: 'zhaolei' },
  daiBanForDunShou: { as: 'zhaolei' },
  daiBanForDunShouUpgrades: { as: 'zhaolei' },
  taskDetail: { as: 'zhaolei', params: { dayTaskItem } },
  dunShouDetail: { as: 'zhaolei', params: { dayTaskItem } },
  dunShouTakePhoto: { as: 'zhaolei', params: { dayTaskItem, guiZeItem } },
  dunShouQianDao: { as: 'zhaolei', params: { dayTaskItem, guiZeItem } },
  dunShouForm: { as: 'zhaolei' },
  dunShouFormDetail: {
    as: 'zhaolei',
    params: { item: { robotName: '蹲守机器人二号', warnDate: `${today} 09:20:00`, remarks: '现场正常' } },
  },

  dunShouDianList: { params: { item: task } },
  renwupaifa: { params: { item: task } },

  yjDsTaskList: { as: 'zhaolei' },
  yjDsTaskDetail: { as: 'zhaolei', params: { item_yjDsTaskDetail: { id: 'yjds-2' } } },
  signa: { as: 'zhaolei', params: { item: { titleName: '蹲守执行' }, whose: 'user' } },
  signaByMes: { params: { item_yjDsTaskDetail: { id: 'yjds-1', messageId: 'n-1' } } },
  yjDundianList: { as: 'sunhao' },
  yjDundianOpList: { params: { item_yjDsTaskDetail: { id: 'yjds-2' } } },
  yjDundianOpImg: { params: { item_yjDsTaskDetail: { id: 'yjds-2', opId: 'yjds-2-op-1' } } },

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

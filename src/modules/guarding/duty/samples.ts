import type { Samples } from '../../../../test/samples'
import type { DayTask } from './requests'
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
}

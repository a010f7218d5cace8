import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  yjDsTaskList: { as: 'zhaolei' },
  yjDsTaskDetail: { as: 'zhaolei', params: { item_yjDsTaskDetail: { id: 'yjds-2' } } },
  signa: { as: 'zhaolei', params: { item: { titleName: '蹲守执行' }, whose: 'user' } },
  signaByMes: { params: { item_yjDsTaskDetail: { id: 'yjds-1', messageId: 'n-1' } } },
  yjDundianList: { as: 'sunhao' },
  yjDundianOpList: { params: { item_yjDsTaskDetail: { id: 'yjds-2' } } },
  yjDundianOpImg: { params: { item_yjDsTaskDetail: { id: 'yjds-2', opId: 'yjds-2-op-1' } } },
}

import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  dgDwJdkList: { as: 'wujun' },
  dgDwAddRecord: { as: 'liuyang', params: { item: { dictLabel: '停电检修', dictValue: '1' } } },
  dgDwShenHeDetail: { as: 'wujun', params: { item: { id: 'jdk-1' }, signing: true } },
  dgDwSignUser: { params: { title: '到位检查人员签名', whose: 'user' } },
}

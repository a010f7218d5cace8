import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  jxgzrwd: { as: 'wujun' },
  jxgzrwdAdd: { as: 'wujun', params: { item: { id: 'rwd-work' } } },
  jxgkRecords: { as: 'zhouqiang', params: { item: 'rwd-work' } },
}

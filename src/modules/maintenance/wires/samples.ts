import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  workJdxList: { as: 'zhouqiang', params: { item: { rwdId: 'rwd-work', gpsType: '3' } } },
  workJdxForm: {
    as: 'zhouqiang',
    params: { item: { id: 'wire-1', rwdId: 'rwd-work', gpsType: '3', isReadOnly: '0' } },
  },
}

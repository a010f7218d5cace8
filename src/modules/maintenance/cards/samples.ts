import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'zhouqiang'
export const samples: Samples<typeof screens> = {
  zykzk: { as, params: { item: 'rwd-work' } },
  zykzkEnd: { as, params: { item: 'rwd-ended' } },
  zykzkDetails: { as, params: { item: { id: 'kzk-rwd-work', rwdId: 'rwd-work' } } },
  zykzkCheck: { as, params: { item: { id: 'kzk-rwd-ended', rwdId: 'rwd-ended' } } },
  xlsbkAdd: { as, params: { item: 'rwd-work' } },
  xlsbkDetail: { as, params: { item: { id: 'sbk-rwd-work', rwdId: 'rwd-work' } } },
  aqjdRecordAdd: { as, params: { item: 'rwd-work' } },
  aqjdRecordDetail: { as, params: { item: { id: 'aqjd-rwd-work' } } },
}

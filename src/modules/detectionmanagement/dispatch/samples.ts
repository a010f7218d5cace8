import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  xdDetectionTask: {
    params: { jcTaskItme: { kpiId: 'LZJC,ZXJC', deptId: 'o-1', lineId: 'l-qd', towerIds: 'l-qd-004,l-qd-007' } },
  },
}

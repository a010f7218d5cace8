import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'sunhao'
export const samples: Samples<typeof screens> = {
  lyglTwoList: { as: 'zhaolei' },
  wxshlb2: { as: 'zhouqiang' },
  bfshlb2: { as: 'zhouqiang' },
  wxsh2: { as, params: { item: 'wx2-1', ddType: '2' } },
  bfsh2: { as, params: { item: 'bf2-1', ddType: '2' } },
}

import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
export const samples: Samples<typeof screens> = {
  deviceOut: { as },
  deviceOutPage: { as },
  ckDetail: { as, params: { applyId: 'er-6' } },
  shebchuku: { as, params: { applyId: 'er-1' } },
  yjChuku: { as },
  hcChuku: { as, params: { applyId: 'er-5' } },
}

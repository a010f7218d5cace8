import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'chenfei'
export const samples: Samples<typeof screens> = {
  reqApply: { as },
  getNewPage: { as },
  addReqApply: { as },
  addHcApply: { as },
  applyAgain: { as, params: { applyId: 'er-4' } },
  hcApplyAgain: { as, params: { applyId: 'er-2' } },
  applyDetail: { as, params: { applyId: 'er-4' } },
  hcApplyDetail: { as, params: { applyId: 'er-2' } },
}

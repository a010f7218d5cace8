import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'chenfei'
export const samples: Samples<typeof screens> = {
  signCircle: { as },
  qsCkDetail: { as, params: { ckId: 'eo-2' } },
  qsHcCkDetail: { as, params: { ckId: 'eo-3' } },
  ckOrderDet: { as, params: { ckId: 'eo-1' } },
}

import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'chenfei'
export const samples: Samples<typeof screens> = {
  accidentDetail: { as, params: { repairId: 'ep-1' } },
}

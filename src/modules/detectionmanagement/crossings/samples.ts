import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  addAcrossCheck: { params: { item: 'l-qd' } },
  acrossCheckReport: { as: 'liwei', params: { item: 'ap-1' } },
  acrossRecordDetails: { params: { item: 'ac-1' } },
}

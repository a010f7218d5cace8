import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  jcWarningDetail: { params: { yjLineId: 'l-qd', jc_month: '' } },
}

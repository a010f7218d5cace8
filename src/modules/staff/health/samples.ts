import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  sysDayReportDetails: { params: { item: 'health-u-wangfang-1' } },
  examine: { params: { item: 'u-liwei' } },
}

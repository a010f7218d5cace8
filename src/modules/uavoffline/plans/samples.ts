import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  jxFlightPlanList_offline: { as: 'chenfei', downloaded: true, params: { item: '3' } },
  uavProvincialPlanList_offline: { as: 'gaolin', downloaded: true, params: { item: '2' } },
}

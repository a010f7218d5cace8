import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  uavTour_offline: { as: 'liwei', downloaded: true, params: { item: '1' } },
}

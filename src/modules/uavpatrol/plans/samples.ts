import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  flightPlan: { as: 'chenfei' },
  fixedWingPatrol: { as: 'chenfei' },
  provinceFlightPlan: { as: 'gaolin' },
  provinceFixFlightPlan: { as: 'gaolin' },
}

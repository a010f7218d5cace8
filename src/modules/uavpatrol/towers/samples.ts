import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import { towerRow } from '../../../../demo/flights/towers'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  flightTour: { as: 'chenfei', params: { item: { id: 'dp-8' }, type: '2' } },
  provinceFlightTour: { as: 'gaolin', params: { item: { id: 'dp-10' }, type: '2' } },
  provinceJiaYanTower: {
    as: 'gaolin',
    params: world => ({ item: towerRow(world, 'dp-10', dayPlan(world, 'dp-10')!.towers[0]) }),
  },
}

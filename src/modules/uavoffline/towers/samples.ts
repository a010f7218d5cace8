/*
 * Gives each offline tower screen a user and the parameters to open it with: a plan's id for the
 * two lists, a tower row for the check.
 */
import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import { towerRow } from '../../../../demo/flights/towers'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const plan = (id: string) => ({ item: { id, typeStr: '精细化巡视' }, type: '2' })

export const samples: Samples<typeof screens> = {
  jxFlightTour_offline: { as: 'chenfei', downloaded: true, params: plan('dp-8') },
  uavProvincialPlanTower_offline: { as: 'gaolin', downloaded: true, params: plan('dp-10') },
  uavProvinceJiaYanTower_offline: {
    as: 'gaolin',
    // Takes the first tower of dp-10, so that plan must exist in the world and have one.
    params: world => ({ item: towerRow(world, 'dp-10', dayPlan(world, 'dp-10')!.towers[0]) }),
  },
}

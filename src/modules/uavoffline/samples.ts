/*
 * Sets up the offline screens for display with the user, parameters and flights that they need.
 * The lists of plans and of their towers ask for data through `downloaded`, while the record
 * screens bring their own flights, marked `spare_tab1: '1'` because the offline record list
 * selects by that mark.
 */
import { dayPlan } from '../../../demo/dayplanpatrol/plans'
import { towerRow } from '../../../demo/flights/towers'
import { flightRows, flightSample } from '../../../test/flightRows'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const plan = (id: string) => ({ item: { id, typeStr: '精细化巡视' }, type: '2' })
const offline = { spare_tab1: '1' }
export const samples: Samples<typeof screens> = {
  jxFlightPlanList_offline: { as: 'chenfei', downloaded: true, params: { item: '3' } },
  jxFlightTour_offline: { as: 'chenfei', downloaded: true, params: plan('dp-8') },
  jxUavRecord_offline: {
    as: 'chenfei',
    rows: flightRows({ id: 'offline-1', ...offline }, { id: 'offline-2', tower: 2, noPart: 1, ...offline }),
  },
  jxUavDetail_offline: flightSample('uavRecordItem', { id: 'offline-photos-1', tower: 11, ...offline }),
  uavProvincialPlanList_offline: { as: 'gaolin', downloaded: true, params: { item: '2' } },
  uavProvincialPlanTower_offline: { as: 'gaolin', downloaded: true, params: plan('dp-10') },
  uavProvincialRecord_offline: {
    as: 'gaolin',
    rows: flightRows({ id: 'offline-3', opuserid: 'u-gaolin', onDrone: 1, ...offline }),
  },
  uavProvincialRecordDetail_offline: flightSample(
    'uavRecordItem',
    { id: 'offline-photos-2', tower: 11, onDrone: 1, ...offline },
    'gaolin',
  ),
  uavProvinceJiaYanTower_offline: {
    as: 'gaolin',
    // Built from the demo world that is passed in, so that the row matches its plan; `dp-10` must
    // exist there and have at least one tower.
    params: world => ({ item: towerRow(world, 'dp-10', dayPlan(world, 'dp-10')!.towers[0]) }),
  },
}

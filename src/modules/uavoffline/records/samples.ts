/*
 * Gives both lists of offline flights a user and rows to show, each row with `spare_tab1: '1'`, as
 * the list fetches just the flights that carry it.
 */
import { flightRows } from '../../../../test/flightRows'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const offline = { spare_tab1: '1' }
export const samples: Samples<typeof screens> = {
  jxUavRecord_offline: {
    as: 'chenfei',
    rows: flightRows({ id: 'offline-1', ...offline }, { id: 'offline-2', tower: 2, noPart: 1, ...offline }),
  },
  uavProvincialRecord_offline: {
    as: 'gaolin',
    rows: flightRows({ id: 'offline-3', opuserid: 'u-gaolin', onDrone: 1, ...offline }),
  },
}

/*
 * Gives sample users and flight rows for the record screens, keyed by screen name. Both imports
 * from the screens side are type-only, so using the samples loads no screen code, and
 * patrolRecordList gives no rows.
 */
import { flightRows } from '../../../../test/flightRows'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  uavRecord: {
    as: 'chenfei',
    rows: flightRows(
      { id: 'hand-1' },
      { id: 'hand-2', tower: 2, opstatus: '1' },
      { id: 'hand-3', tower: 3, onDrone: 2 },
      { id: 'hand-4', tower: 4, noPart: 1 },
    ),
  },
  uavAutoFlightRecord: { as: 'chenfei', rows: flightRows({ id: 'route-1', tower: 4, flightType: '2' }) },
  patrolRecordList: { as: 'chenfei' },
  provincePatrolRecordList: { as: 'gaolin', rows: flightRows({ id: 'province-1', opuserid: 'u-gaolin' }) },
}

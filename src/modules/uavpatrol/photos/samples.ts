import { flightRows, flightSample } from '../../../../test/flightRows'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const listed = (id: string) => ({
  as: 'chenfei',
  rows: flightRows({ id, tower: 12 }),
  params: { uavRecordItem: { id, opType: '2', tower_name: '220kV泉东线012号杆塔', intime: '2026-05-11 09:12:00' } },
})
const report = (id: string, flightType: string) => ({
  as: 'chenfei',
  rows: flightRows({ id, tower: 13, flightType }),
  params: { towerId: 'l-qd-013', towerName: '220kV泉东线013号杆塔', item: `${id}-0,${id}-1`, flightType },
})
export const samples: Samples<typeof screens> = {
  flightReocedDetail: listed('listed-1'),
  provinceFlightReocedDetail: listed('listed-2'),
  patrolFinishDetail: { as: 'chenfei', params: { patrolDetailItem: { opid: 'sent-1' } } },
  provincePatrolFinishDetail: { as: 'gaolin', params: { patrolDetailItem: { opid: 'sent-2' } } },
  uavDetail: flightSample('uavRecordItem', { id: 'photos-1', tower: 14, onDrone: 1 }),
  uavAutoFlightDetail: flightSample('uavRecordItem', { id: 'photos-2', tower: 5, flightType: '2', ttshFlag: '1' }),
  uavReport: report('report-1', '1'),
  uavAutoFlightDanger: report('report-2', '2'),
  patrolDetail: flightSample('patrolDetailItem', { id: 'photos-3', tower: 15, parts: [...'12234'], noPart: 1 }),
  provincePatrolDetail: flightSample('patrolDetailItem', { id: 'photos-4', tower: 15 }, 'gaolin'),
}

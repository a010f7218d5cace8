import { dayPlan } from '../../../demo/dayplanpatrol/plans'
import { towerRow } from '../../../demo/flights/towers'
import { flightRows, flightSample } from '../../../test/flightRows'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const plan = (as: string, id: string, name: string) => ({
  as,
  params: { item: { id, name, companyId: 'c-jn' }, type: '2' },
})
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
const ofWing = {
  as: 'gaolin',
  params: { item: { id: 'wing-4', name: '220kV泉东线021-040号通道巡视', workUserId: 'u-gaolin' } },
}

export const samples: Samples<typeof screens> = {
  flightPlan: { as: 'chenfei' },
  planDayConfirm: plan('chenfei', 'dp-8', '220kV泉东线001-006号精细化巡视'),
  provinceFlightPlan: { as: 'gaolin' },
  provincePlanDayConfirm: plan('gaolin', 'dp-10', '220kV泉东线001-004号精细化巡视'),
  fixedWingPatrol: { as: 'chenfei' },
  fixedWingConfirm: plan('chenfei', 'wing-1', '220kV泉东线001-020号通道巡视'),
  provinceFixFlightPlan: { as: 'gaolin' },
  provinceFixPlanDayConfirm: plan('gaolin', 'wing-3', '220kV泉东线001-008号通道巡视'),

  flightTour: { as: 'chenfei', params: { item: { id: 'dp-8' }, type: '2' } },
  provinceFlightTour: { as: 'gaolin', params: { item: { id: 'dp-10' }, type: '2' } },
  provinceJiaYanTower: {
    as: 'gaolin',
    params: world => ({ item: towerRow(world, 'dp-10', dayPlan(world, 'dp-10')!.towers[0]) }),
  },
  uavTour: { as: 'chenfei' },
  autoPointFlight: { as: 'chenfei' },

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
  patrolDetail: flightSample('patrolDetailItem', { id: 'photos-3', tower: 15, parts: [...'12234'], noPart: 1 }),
  provincePatrolDetail: flightSample('patrolDetailItem', { id: 'photos-4', tower: 15 }, 'gaolin'),
  patrolFinishDetail: { as: 'chenfei', params: { patrolDetailItem: { opid: 'sent-1' } } },
  provincePatrolFinishDetail: { as: 'gaolin', params: { patrolDetailItem: { opid: 'sent-2' } } },
  flightReocedDetail: listed('listed-1'),
  provinceFlightReocedDetail: listed('listed-2'),
  uavDetail: flightSample('uavRecordItem', { id: 'photos-1', tower: 14, onDrone: 1 }),
  uavReport: report('report-1', '1'),
  uavAutoFlightDetail: flightSample('uavRecordItem', { id: 'photos-2', tower: 5, flightType: '2', ttshFlag: '1' }),
  uavAutoFlightDanger: report('report-2', '2'),

  provinceFixPlanDayRecord: ofWing,
  provinceFixPlanDayRecordAdd: ofWing,
  provinceFixPlanDayRecordDetail: { as: 'gaolin', params: { item: { id: 'wing-flight-1' } } },
}

import { screen } from '@/core/screens'
import { assignState } from '@/domain/flight/assignState'
import { recordsState } from '@/domain/flight/recordsState'
import { towerCheckState } from '@/domain/towerCheck/towerCheckState'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const plans = () => import('./plans/planList')
const confirm = () => import('./confirm/planDayConfirm.vue')
const tour = () => import('./towers/flightTour')
const near = () => import('./near/nearTowers')
const records = () => import('./records/patrolRecordList.vue')
const photosState = statesOf(() => import('./photos/PartPhotosPage.vue'))
const photos = () => import('./photos/partPhotos')
const assign = () => import('@/domain/flight/assignParts')
const report = () => import('./photos/uavReport.vue')
const wingRecords = () => import('./fixedWing/provinceFixPlanDayRecord')

export const screens = {
  // a day's plan, and its confirmation on site
  flightPlan: listState(plans, 'planListCtrl', { list: 'flightPlan' }),
  planDayConfirm: screen(confirm, { list: 'flightPlan' }),
  provinceFlightPlan: listState(plans, 'planListCtrl', { list: 'provinceFlightPlan' }),
  provincePlanDayConfirm: screen(confirm, { list: 'provinceFlightPlan' }),
  fixedWingPatrol: listState(plans, 'planListCtrl', { list: 'fixedWingPatrol' }),
  fixedWingConfirm: screen(confirm, { list: 'fixedWingPatrol' }),
  provinceFixFlightPlan: listState(plans, 'planListCtrl', { list: 'provinceFixFlightPlan' }),
  provinceFixPlanDayConfirm: screen(confirm, { list: 'provinceFixFlightPlan' }),

  // the towers that are flown, of a plan or around the pilot
  flightTour: listState(tour, 'flightTourCtrl', { kind: 'city' }),
  provinceFlightTour: listState(tour, 'flightTourCtrl', { kind: 'province' }),
  provinceJiaYanTower: towerCheckState(() => import('./towers/provinceJiaYanTower'), 'provinceJiaYanTowerCtrl'),
  uavTour: listState(near, 'uavTourCtrl'),
  autoPointFlight: listState(near, 'autoPointFlightCtrl'),

  // the records of flights, and their photos
  uavRecord: recordsState(() => import('./records/uavRecord'), 'uavRecordCtrl'),
  uavAutoFlightRecord: recordsState(() => import('./records/uavAutoFlightRecord'), 'uavAutoFlightRecordCtrl'),
  patrolRecordList: screen(records, { province: false }),
  provincePatrolRecordList: screen(records, { province: true }),
  patrolDetail: assignState(assign, 'patrolDetailCtrl', { province: false }),
  provincePatrolDetail: assignState(assign, 'patrolDetailCtrl', { province: true }),
  patrolFinishDetail: photosState(photos, 'patrolFinishDetailCtrl', { province: false }),
  provincePatrolFinishDetail: photosState(photos, 'patrolFinishDetailCtrl', { province: true }),
  flightReocedDetail: photosState(photos, 'flightReocedDetailCtrl'),
  provinceFlightReocedDetail: photosState(photos, 'flightReocedDetailCtrl'),
  uavDetail: photosState(photos, 'uavDetailCtrl', { onRoute: false }),
  uavReport: screen(report, {}, { alone: true }),
  uavAutoFlightDetail: photosState(photos, 'uavDetailCtrl', { onRoute: true }),
  uavAutoFlightDanger: screen(report, {}, { alone: true }),

  // a fixed wing's flights are written down by hand
  provinceFixPlanDayRecord: listState(wingRecords, 'provinceFixPlanDayRecordCtrl'),
  provinceFixPlanDayRecordAdd: screen(() => import('./fixedWing/provinceFixPlanDayRecordAdd.vue')),
  provinceFixPlanDayRecordDetail: screen(() => import('./fixedWing/provinceFixPlanDayRecordDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

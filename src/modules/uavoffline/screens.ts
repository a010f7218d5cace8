/*
 * Registers the offline screens by name, each with its controller and the options it starts with.
 * Where city and province both have a screen, they share a controller and are told apart by
 * `province` or `kind`, so a change to the controller reaches both. The controllers sit behind
 * import functions, and every screen is passed `offline`.
 */
import { assignState } from '@/domain/flight/assignState'
import { recordsState } from '@/domain/flight/recordsState'
import { towerCheckState } from '@/domain/towerCheck/towerCheckState'
import { listState } from '@/kit/list/listState'

const plans = () => import('./plans/offlinePlans')
const tour = () => import('./towers/offlineTour')
const records = () => import('./records/offlineRecords')
const assign = () => import('@/domain/flight/assignParts')
const check = () => import('./towers/uavProvinceJiaYanTower_offline')
const offline = { offline: true }

export const screens = {
  jxFlightPlanList_offline: listState(plans, 'offlinePlansCtrl', { province: false }, offline),
  jxFlightTour_offline: listState(tour, 'offlineTourCtrl', { kind: 'city' }, offline),
  jxUavRecord_offline: recordsState(records, 'offlineRecordsCtrl', { province: false }, offline),
  jxUavDetail_offline: assignState(assign, 'offlineDetailCtrl', { province: false }, offline),
  uavProvincialPlanList_offline: listState(plans, 'offlinePlansCtrl', { province: true }, offline),
  uavProvincialPlanTower_offline: listState(tour, 'offlineTourCtrl', { kind: 'province' }, offline),
  uavProvincialRecord_offline: recordsState(records, 'offlineRecordsCtrl', { province: true }, offline),
  uavProvincialRecordDetail_offline: assignState(assign, 'offlineDetailCtrl', { province: true }, offline),
  uavProvinceJiaYanTower_offline: towerCheckState(check, 'uavProvinceJiaYanTowerOfflineCtrl', {}, offline),
}
type Table = typeof screens
/**
 * The record screens are declared by `records/screens.ts` too: interfaces merged under one key
 * need identical types there, so change both alike.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}

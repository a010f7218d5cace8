/*
 * Maps four record screens to components loaded on demand. Both patrol lists share one loader and
 * differ only in the province flag.
 */
import { screen } from '@/core/screens'
import { recordsState } from '@/domain/flight/recordsState'

const patrolRecords = () => import('./patrolRecordList.vue')

export const screens = {
  uavRecord: recordsState(() => import('./uavRecord'), 'uavRecordCtrl'),
  uavAutoFlightRecord: recordsState(() => import('./uavAutoFlightRecord'), 'uavAutoFlightRecordCtrl'),
  patrolRecordList: screen(patrolRecords, { province: false }),
  provincePatrolRecordList: screen(patrolRecords, { province: true }),
}
type Table = typeof screens
/**
 * Merging the table's type into States keeps the declared names in step with the object above.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}

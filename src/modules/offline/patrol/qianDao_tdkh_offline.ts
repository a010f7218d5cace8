/*
 * Sets up the offline visit to a point of a channel and returns it with the actions for a photo
 * and a report. The place and basic columns come from the target, and `offlineVisit` runs the
 * steps.
 */
import { openOfflineReport } from '../reports/openReport'
import { offlineVisit, patrolCamera } from '@/domain/offlineVisit/offlineVisit'
import { closeWithTask } from '@/domain/visit/taskOfDay'
import { exactly } from '@/domain/offlineVisit/reach'
import { columnsOf, placeOf, type VisitParams } from './target'

const reach = async () => exactly(1200)

/** A point of a channel: its check-in finishes the visit, and its photos are of no unit. */
export function qianDao_tdkh_offlineCtrl({ qianDaoTowerParams: target }: VisitParams) {
  const visit = offlineVisit({
    ...placeOf(target),
    point: '签到点',
    arrivalReach: reach,
    checkInReach: reach,
    tellsDecimals: true,
    // The keys after the spread win over those of the target. Status 2 means finished, so no
    // check-out is needed.
    columns: () => ({ ...columnsOf(target), sspflag: 'tdfile', opstatus: '2', major: '1', op_type: '1' }),
    checkInPhoto: { tableid: 'tdfile' },
    photos: {
      units: async () => [{ label: '通道照片', value: '', required: '0', beforeQiandao: '0' }],
      camera: patrolCamera,
      watermarkText: () => `${target.tower_name ?? ''}<br/>`,
      columns: () => ({ tableid: 'tdfile' }),
      takesEarly: false,
      marks: false,
    },
  })
  // Applies only to a target that belongs to a task, and only while no visit exists.
  closeWithTask(() => !!target.workIdForDay && !visit.state.visit)
  return {
    visit,
    takePhoto: () => visit.units.takeUnitPhoto(visit.units.units[0]),
    report: () => openOfflineReport({}),
  }
}

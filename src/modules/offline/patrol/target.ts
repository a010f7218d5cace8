import { goto } from '@/core/screens'
import type { LocalTower } from '@/domain/local/towers'

/** The tower or channel point that a list hands to its visit. */
export interface OfflineTarget extends Pick<
  LocalTower,
  'id' | 'tower_name' | 'tower_no' | 'line_id' | 'latitude_gps' | 'longitude_gps'
> {
  /** The user's visit there, and its kind; none before the check-in. */
  opid?: string
  sspflag?: string
  /** 0 a daily patrol, 1 that of a task. */
  opType?: 0 | 1
  /** The task's row, and what the task is about. */
  workIdForDay?: string
  workContent?: string
  /** 1 professional patrol, 2 spot photos. */
  richang_type?: 1 | 2
  /** The distance of the check-in, in place of the configured one. */
  qiandaodistance?: number
}
export interface VisitParams {
  qianDaoTowerParams: OfflineTarget
}

/** A visit goes on on the page that it was begun on. */
export const gotoQianDao = (qianDaoTowerParams: OfflineTarget) =>
  goto(qianDaoTowerParams.sspflag === 'tdfile' ? 'qianDao_tdkh_offline' : 'qianDao_offline', { qianDaoTowerParams })

/** What the rules of a tower and of a channel point take from the target alike. */
export const placeOf = (target: OfflineTarget) => ({
  towerId: target.id,
  title: target.tower_name ?? '',
  name: target.tower_name ?? '',
  position: () => target,
  opid: target.opid,
  withPhoto: async () => true,
})
export const columnsOf = (target: OfflineTarget) => ({ opno: target.tower_no, day_task_id: target.workIdForDay ?? '' })

import { goto } from '@/core/screens'
import type { LocalTower } from '@/domain/local/towers'

/** The tower or channel point that a list hands to its visit. */
export interface OfflineTarget extends Pick<
  LocalTower,
  'id' | 'tower_name' | 'tower_no' | 'line_id' | 'latitude_gps' | 'longitude_gps'
> {
  /** The user's visit there; none before the check-in. */
  opid?: string
  /** The kind of that visit: "tdfile" at a channel point. */
  sspflag?: string
  /** 0 a daily patrol, 1 that of a task. */
  opType?: 0 | 1
  /** The id of the task's row. */
  workIdForDay?: string
  /** What the task is about, "2" for supervision. */
  workContent?: string
  /** 1 periodic patrol, 2 spot photos. */
  richang_type?: 1 | 2
  /** The check-in distance, where it is not the configured one. */
  qiandaodistance?: number
}
export interface VisitParams {
  qianDaoTowerParams: OfflineTarget
}

/** Opens the visit of a tower. If it was begun as a channel visit, it goes on as such. */
export const gotoQianDao = (qianDaoTowerParams: OfflineTarget) =>
  goto(qianDaoTowerParams.sspflag === 'tdfile' ? 'qianDao_tdkh_offline' : 'qianDao_offline', { qianDaoTowerParams })

/** What both kinds of visits, of a tower and of a channel point, take from the target. */
export const placeOf = (target: OfflineTarget) => ({
  towerId: target.id,
  title: target.tower_name ?? '',
  name: target.tower_name ?? '',
  position: () => target,
  opid: target.opid,
  withPhoto: async () => true,
})
export const columnsOf = (target: OfflineTarget) => ({ opno: target.tower_no, day_task_id: target.workIdForDay ?? '' })

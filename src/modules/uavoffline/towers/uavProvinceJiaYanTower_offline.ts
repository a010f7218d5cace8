/*
 * Checks a tower's position without a network and stores the result on the phone. `towerCheck`
 * runs the flow through the callbacks given here: `distance` compares the measured position with
 * the stored one, `save` writes and answers whether it succeeded, and `done` reports success and
 * leaves the screen.
 */
import { context } from '@/core/context'
import { DatabaseFailed, qavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { busy, showToastTop } from '@/core/feedback'
import { makeId } from '@/core/ids'
import { back } from '@/core/screens'
import { partnerId } from '@/domain/flight/circuits'
import type { PlanTowerRow } from '@/domain/flight/towerList'
import { planTowers } from '@/domain/local/plans'
import { towerChecks } from '@/domain/local/towerChecks'
import { getDistance, type Measured, towerCheck } from '@/domain/towerCheck/towerCheck'

/** Notes the check for its upload, and the new place of the tower and of its other circuit in the plan. */
function noteCheck(tower: PlanTowerRow, { at, distance, photo }: Measured) {
  // The plan gets numbers, while the check below keeps the position as it was measured.
  const newPlace = { longitude_gps: Number(at.lontitude), latitude_gps: Number(at.latitude) }
  // Both circuits hang on one structure, so the partner's row has to move with this one.
  const tower_id = tower.ttshFlag === '1' ? [tower.towerId, partnerId(tower)] : tower.towerId
  // One transaction, so that a check is not stored without the move, nor the move without the
  // check. The check holds the old place beside the new one, since the update overwrites the old
  // one in the plan.
  return qavdb.transaction([
    towerChecks.insert({
      id: makeId(),
      line_id: tower.lineId,
      tower_id: tower.towerId,
      line_name: tower.line_name,
      tower_no: tower.towerNo,
      check_time: getNowFormatDate(),
      longitude_gps: tower.longitude_gps,
      latitude_gps: tower.latitude_gps,
      now_longitude_gps: at.lontitude,
      now_latitude_gps: at.latitude,
      distance,
      check_user: context.user.id,
      check_user_name: context.user.empName,
      tower_sh_flag: tower.ttshFlag,
      tower_sh_ids: tower.ttshIds,
      pic_url: photo,
    }),
    planTowers.update({ day_task_id: tower.dayTaskId, tower_id }, newPlace),
  ])
}

/** The check of a tower's position without a network, for provinces. It is sent after the next upload of flights. */
export const uavProvinceJiaYanTowerOfflineCtrl = ({ item }: { item: PlanTowerRow }) =>
  towerCheck({
    towerName: item.tower_name,
    photoNeeded: false,
    distance: at => getDistance(at, item),
    async save(measured) {
      try {
        await busy('正在保存...', () => noteCheck(item, measured))
        return true
      } catch (failure) {
        // Only a failure of the database becomes a message and `false`; other errors are passed on
        // to the caller.
        if (!(failure instanceof DatabaseFailed)) throw failure
        showToastTop(`SELECT error: ${failure.message}`)
        return false
      }
    },
    done() {
      showToastTop('杆塔校验成功')
      back()
    },
  })

import { context } from '@/core/context'
import { DatabaseFailed, qavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { busy, showToastTop } from '@/core/feedback'
import { utils } from '@/core/position'
import { back } from '@/core/screens'
import { partnerId } from '@/domain/flight/circuits'
import type { PlanTowerRow } from '@/domain/flight/towerList'
import { planTowers } from '@/domain/local/plans'
import { towerChecks } from '@/domain/local/towerChecks'
import { getDistance, type Measured, towerCheck } from '@/domain/towerCheck/towerCheck'

/**
 * Notes the check for its upload, and moves the tower and its other circuit in the plan: distances are measured to
 * there.
 */
function queue(tower: PlanTowerRow, { at, distance, photo }: Measured) {
  const moved = { longitude_gps: Number(at.lontitude), latitude_gps: Number(at.latitude) }
  const tower_id = tower.ttshFlag === '1' ? [tower.towerId, partnerId(tower)] : tower.towerId
  return qavdb.transaction([
    towerChecks.insert({
      id: utils.getUUID(),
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
    planTowers.update({ day_task_id: tower.dayTaskId, tower_id }, moved),
  ])
}

/** The check of a province's tower without a network: it goes up behind the next upload of flights. */
export const uavProvinceJiaYanTowerOfflineCtrl = ({ item }: { item: PlanTowerRow }) =>
  towerCheck({
    photoNeeded: false,
    distance: at => getDistance(at, item),
    async save(measured) {
      try {
        await busy('正在保存...', 15_000, () => queue(item, measured))
        return true
      } catch (failure) {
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

import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { jxHttp } from '@/core/http'
import { type FlightRecord, type FlightRow, flights, isFinished, isOnRoute } from '@/domain/local/flights'
import { dayTasks, planTowers, towerStatus } from '@/domain/local/plans'
import { removeRoutes } from '@/domain/local/routes'
import { partnerId } from './circuits'
import { reopenContinued } from './planProgress'

// What happens to a downloaded plan when its flights leave the phone. Two pilots of one phone each have their own copy.

/** The record's tower is to be flown again, with its other circuit where one route has flown both. */
export async function reopenTower(record: FlightRow) {
  await reopenContinued(record)
  const { dayTaskTowerId } = record
  const user_id = context.user.id
  const tower = await planTowers.one({ id: dayTaskTowerId, user_id })
  if (!tower) return
  const { day_task_id, tower_id, ttsh_flag, ttsh_ids } = tower
  const flewBoth = ttsh_flag === '1' && isOnRoute(record)
  const partner = flewBoth ? partnerId({ towerId: tower_id, ttshIds: ttsh_ids }) : undefined
  const reopened = partner ? [tower_id, partner] : [tower_id]
  const done = await planTowers.all({ day_task_id, user_id, status: towerStatus.done })
  const c_tower_num = done.filter(other => !reopened.includes(other.tower_id)).length
  await qavdb.transaction([
    planTowers.update({ day_task_id, user_id, tower_id: reopened }, { status: towerStatus.toPatrol }),
    dayTasks.update({ id: day_task_id, user_id }, { c_tower_num, status: '1' }),
  ])
}

/** Has a province's cloud list the record's tower again. It answers "7" when the plan's airspace is terminated. */
export function updatePlanDayStatus(record: FlightRow, quiet = false) {
  const { dayTaskId, dayTaskTowerId: id, opobjid: towerId, flightType } = record
  const url = '/plantask/app/patrolRecord/updatePlanDayStatus'
  return jxHttp({ method: 'post', url, params: { dayTaskId, id, towerId, flightType }, quiet })
}

/**
 * The flights that a province's list shows. One that is only begun is gone on with from its plan. Where that is not on the
 * phone it is listed too, to be deleted: the plan may have been withdrawn, and nothing else would lead to it.
 */
export async function finishedOrLeft(records: readonly FlightRecord[]) {
  const plans = (await dayTasks.all({ user_id: context.user.id })).map(({ id }) => id)
  return records.filter(record => isFinished(record) || !plans.includes(record.dayTaskId ?? ''))
}

/** A plan whose towers are all flown, and whose records have all gone up, leaves the phone. */
export async function deleteFinishPlanTask(records: readonly FlightRow[]) {
  const user_id = context.user.id
  for (const id of new Set(records.flatMap(record => record.dayTaskId || []))) {
    const plan = await dayTasks.one({ id, user_id })
    const finished = plan && Number(plan.c_tower_num) >= Number(plan.plan_tower_num)
    if (!finished || (await flights.count({ dayTaskId: id, opuserid: user_id }))) continue
    await qavdb.transaction([
      dayTasks.remove({ id, user_id }),
      planTowers.remove({ day_task_id: id, user_id }),
      ...removeRoutes([id]),
    ])
  }
}

import { context } from '@/core/context'
import { DatabaseFailed, qavdb, uavdb } from '@/core/database'
import { showToastTop } from '@/core/feedback'
import { type FlightRow, flights, isOnRoute, isFinished } from '@/domain/local/flights'
import { dayTasks, type PlanTower, planTowers } from '@/domain/local/plans'
import { latestRoutes } from '@/domain/local/routes'
import { otherCircuits, partnerId } from './circuits'
import type { PlanTowerRow } from './towerList'

// The towers of a downloaded plan, and the statuses that they get from their flights.

export interface OfflineTower extends PlanTowerRow {
  dayTaskTowerId: string
  /** "0" to be flown, "1" begun, "2" done. */
  status?: string
  orderNum?: number
  /** "2" a tension tower. */
  towerProp?: string
  towerPropStr?: string
  voltageGrade?: string
  patrolTypeName?: string
  /** The id of its latest route. */
  flightTowerId?: string
  /** From the phone to the tower, in words. */
  distance?: string
  /** The same in metres. */
  distanceNum?: number
  /** "1": too far away to be chosen for a flight. */
  isExceed?: '1'
}

/** The condition that finds the towers of the user's plan: another pilot may have a copy of it on the same phone. */
const towersOf = (day_task_id: string) => ({ day_task_id, user_id: context.user.id })

/** All towers of the plan, in their order along the line. */
export async function readTowers(plan: { id: string; typeStr?: string }, withRoutes?: boolean) {
  const routes = withRoutes ? await latestRoutes(plan.id) : undefined
  const rows = await planTowers.all(towersOf(plan.id), { order: 'CAST(order_num AS integer), rowid' })
  return rows.map((row): OfflineTower => ({
    id: row.id,
    dayTaskTowerId: row.id,
    towerId: row.tower_id,
    status: row.status,
    dayTaskId: row.day_task_id,
    longitude_gps: row.longitude_gps,
    latitude_gps: row.latitude_gps,
    ttshFlag: row.ttsh_flag || '0',
    ttshIds: row.ttsh_ids,
    line_name: row.line_name,
    lineId: row.line_id,
    towerNo: row.tower_no,
    tower_name: row.tower_name,
    orderNum: row.order_num,
    towerProp: row.towerProp,
    towerPropStr: row.towerPropStr,
    voltageGrade: row.voltageGrade,
    patrolTypeName: plan.typeStr,
    uploadDateStr: routes?.get(row.id)?.upload_date_str,
    flightTowerId: routes?.get(row.id)?.id,
  }))
}

/** The towers of a flight: one on a route may have covered the other circuit too, though its record names one tower. */
export const towersOfFlight = (record: FlightRow) => [
  ...new Set([record.opobjid, ...(isOnRoute(record) && record.ttshFlag === '1' ? otherCircuits(record) : [])]),
]
/** The flight of a tower. The record of a flight on a route may name the tower of the other circuit. */
const flightOf = ({ id, tower_id }: PlanTower, records: FlightRow[]) =>
  records.find(record => record.opobjid === tower_id) ??
  records.find(record => record.dayTaskTowerId === id) ??
  records.find(record => towersOfFlight(record).includes(tower_id))
/**
 * Gives the towers of a plan, or those `chosen`, the status of their flights, and counts those that are done. If the
 * user has not flown a tower himself, a colleague's flight with this phone counts.
 */
async function setStatuses(
  planId: string,
  records: FlightRow[],
  statusBy: (record: FlightRow) => string | undefined,
  chosen?: string[],
) {
  const towers = await planTowers.all(towersOf(planId))
  const own = records.filter(record => record.opuserid === context.user.id)
  const changed: PlanTower[] = []
  for (const tower of towers) {
    if (chosen && !chosen.includes(tower.id)) continue
    const record = flightOf(tower, own) ?? flightOf(tower, records)
    const status = record && statusBy(record)
    if (!status) continue
    tower.status = status
    changed.push(tower)
  }
  if (!changed.length) return
  const ofPlan = { id: planId, user_id: context.user.id }
  const c_tower_num = towers.filter(tower => tower.status === '2').length
  const plan = await dayTasks.one(ofPlan)
  const isPlanDone = c_tower_num >= Number(plan?.plan_tower_num)
  const statements = changed.map(({ id, status }) => planTowers.update({ ...towersOf(planId), id }, { status }))
  if (c_tower_num) statements.push(dayTasks.update(ofPlan, { c_tower_num, ...(isPlanDone && { status: '2' }) }))
  await qavdb.transaction(statements)
}
/** For `catch`: a failure of the database is told. The towers then keep the statuses that they had. */
function tellDatabase(failure: unknown) {
  if (!(failure instanceof DatabaseFailed)) throw failure
  showToastTop(`SELECT error: ${failure.message}`)
}

/**
 * Ends the records of flights that were continued. The flight app continues a flight in a new record: when that one is
 * finished, the first would still stand as begun, and its tower would be offered for ever.
 */
async function closeContinued(dayTaskId: string) {
  const records = await flights.all({ dayTaskId })
  const continues = (later: FlightRow, begun: FlightRow) =>
    later.opobjid === begun.opobjid && later.opuserid === begun.opuserid
  const wasContinued = (begun: FlightRow, at: number) =>
    !isFinished(begun) && records.slice(at + 1).some(later => continues(later, begun) && isFinished(later))
  const id = records.filter(wasContinued).map(begun => begun.id)
  if (id.length) await uavdb.transaction([flights.update({ id }, { opstatus: '2' })])
}
/**
 * Called before a record is deleted so that its tower can be flown again. Takes back what `closeContinued` has done:
 * the earlier records of the flight would mark the tower as done. Only a flight by hand is continued in a new record,
 * which may have been made with signal where the first was not.
 */
export async function reopenContinued({ id, dayTaskId, opobjid, opuserid }: FlightRow) {
  // a colleague may have flown the tower too, with this phone: his finished flight stays as it is
  const ofTower = { dayTaskId, opobjid, opuserid, flightType: '1', upload_flag: null }
  const ids = (await flights.all(ofTower)).map(record => record.id)
  const earlier = ids.slice(0, -1)
  if (ids.at(-1) === id && earlier.length) await uavdb.transaction([flights.update({ id: earlier }, { opstatus: '1' })])
}

/**
 * Gives the towers of a plan the status of their flights, before they are listed: a flight may have ended while the
 * client was closed, or have been made with signal. Where a tower was flown both by hand and on a route, the flight by
 * hand counts.
 */
export async function updateTowerStatus(planId: string) {
  try {
    await closeContinued(planId)
    const open = (await planTowers.all(towersOf(planId))).filter(({ status }) => status && status !== '2')
    const flightsOfType = (flightType: '1' | '2') =>
      flights.all({ dayTaskTowerId: open.map(({ id }) => id), flightType })
    const byHand = await flightsOfType('1')
    const onRoutes = await flightsOfType('2')
    const plan = await dayTasks.one({ id: planId, user_id: context.user.id })
    // Both circuits of a tower are flown together, and have a record each, or one for both. When they are to be flown
    // again, one of them may still have its record: this record alone then counts for neither.
    const isOpenedAgain = plan?.status === '1'
    function areBothFlown({ tower_id: towerId, ttsh_ids: ttshIds }: PlanTower) {
      const both = [towerId, partnerId({ towerId, ttshIds }) ?? '']
      const records = onRoutes.filter(({ opobjid = '' }) => both.includes(opobjid))
      const finished = records.filter(isFinished)
      const isOneForBoth = records.length === 1 && !isOpenedAgain
      return both.every(id =>
        finished.some(record => record.opobjid === id || (isOneForBoth && towersOfFlight(record).includes(id))),
      )
    }
    const counting = open.filter(tower => tower.ttsh_flag !== '1' || areBothFlown(tower))
    const countingOnRoutes = onRoutes.filter(record => counting.some(({ id }) => id === record.dayTaskTowerId))
    await setStatuses(planId, [...byHand, ...countingOnRoutes], ({ opstatus }) =>
      ['1', '2'].find(status => status === String(opstatus)),
    )
  } catch (failure) {
    tellDatabase(failure)
  }
}
/**
 * The same for the plans of these flights, which are about to leave the phone: nothing else there knows of them. Of a plan
 * that is not on the phone, the towers that were flown are noted alone, for the day on which it is downloaded.
 */
export async function settlePlans(records: readonly FlightRow[]) {
  const user_id = context.user.id
  for (const day_task_id of new Set(records.flatMap(({ dayTaskId }) => dayTaskId || []))) {
    await updateTowerStatus(day_task_id)
    // the flights are on the server, also where the phone's database fails now
    if (await dayTasks.count({ id: day_task_id, user_id }).catch(() => 1)) continue
    const flown = records.filter(record => record.dayTaskId === day_task_id && isFinished(record))
    const rows = flown.flatMap(record =>
      towersOfFlight(record).map(tower_id => {
        return { id: record.dayTaskTowerId ?? '', day_task_id, tower_id, user_id, type: '2', status: '2' }
      }),
    )
    const noted = { day_task_id, user_id, tower_id: rows.map(row => row.tower_id) }
    await qavdb.transaction([planTowers.remove(noted), planTowers.insert(rows)]).catch(tellDatabase)
  }
}
/** The ids of the plan's finished flights. */
export const finishedFlights = async (dayTaskId?: string) =>
  (await flights.all({ dayTaskId, opstatus: '2' })).map(({ id }) => id)
/**
 * Gives these towers their status after a flight. Flights that were `finishedBefore` do not count. Example: the pilot
 * has deleted the record of one circuit, to fly both again, but comes back without a flight: the record of the other
 * circuit would mark both as done.
 */
export async function afterFlight(dayTaskId: string, towers: OfflineTower[], finishedBefore: string[]) {
  const statusBy = (record: FlightRow) => (isFinished(record) ? '2' : '1')
  try {
    await closeContinued(dayTaskId)
    const records = (await flights.all({ dayTaskId })).filter(({ id }) => !finishedBefore.includes(id))
    const flown = towers.map(({ id }) => id)
    await setStatuses(dayTaskId, records, statusBy, flown)
  } catch (failure) {
    tellDatabase(failure)
  }
}

import { context } from '@/core/context'
import { DatabaseFailed, qavdb, uavdb } from '@/core/database'
import { showToastTop } from '@/core/feedback'
import { otherCircuits, partnerId } from '@/domain/flight/circuits'
import type { PlanTowerRow } from '@/domain/flight/towerList'
import { type FlightRow, flights, isAutonomous, isFinished } from '@/domain/local/flights'
import { dayTasks, type PlanTower, planTowers } from '@/domain/local/plans'
import { latestRoutes } from '@/domain/local/routes'

// The towers of a downloaded plan, and the statuses that they get from their flights.

export interface OfflineTower extends PlanTowerRow {
  dayTaskTowerId: string
  status?: string
  orderNum?: number
  /** "2" a tension tower. */
  towerProp?: string
  towerPropStr?: string
  voltageGrade?: string
  patrolTypeName?: string
  /** Its latest route. */
  flightTowerId?: string
  /** From the phone, in words and in metres; `isExceed` "1" is too far to be flown. */
  distance?: string
  distanceNum?: number
  isExceed?: '1'
}

/** Two pilots may each have a copy of one plan on the phone. */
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

/** One flight on a route covers both circuits of a structure, and may be filed under either of them or under both. */
function recordOf({ id, tower_id }: PlanTower, records: FlightRow[]) {
  const covers = (record: FlightRow) =>
    isAutonomous(record) && record.ttshFlag === '1' && otherCircuits(record).includes(tower_id)
  return (
    records.find(record => record.opobjid === tower_id) ??
    records.find(record => record.dayTaskTowerId === id) ??
    records.find(covers)
  )
}
/** Gives each of the `chosen` towers the status that its first record stands for, and the plan its count, at once. */
async function follow(
  planId: string,
  records: FlightRow[],
  statusBy: (record: FlightRow) => string | undefined,
  chosen?: string[],
) {
  const towers = await planTowers.all(towersOf(planId))
  const flown = towers.flatMap(tower => {
    const record = (chosen?.includes(tower.id) ?? true) ? recordOf(tower, records) : undefined
    const status = record && statusBy(record)
    if (!status) return []
    // counted below with the others
    tower.status = status
    return [{ id: tower.id, status }]
  })
  if (!flown.length) return
  const mine = { id: planId, user_id: context.user.id }
  const c_tower_num = towers.filter(tower => tower.status === '2').length
  const finished = c_tower_num >= Number((await dayTasks.one(mine))?.plan_tower_num)
  await qavdb.transaction([
    ...flown.map(({ id, status }) => planTowers.update({ ...towersOf(planId), id }, { status })),
    ...(c_tower_num ? [dayTasks.update(mine, { c_tower_num, ...(finished && { status: '2' }) })] : []),
  ])
}
/** A failure of the database is told, and the list shown with the statuses that it had. */
function tell(failure: unknown) {
  if (!(failure instanceof DatabaseFailed)) throw failure
  showToastTop(`SELECT error: ${failure.message}`)
}

/**
 * The flight app goes on with a begun flight in a new record. The begun one is ended here: else its tower would be
 * offered for ever. Only a later record counts, not one that was finished before.
 */
async function closeBegun(dayTaskId: string) {
  const records = await flights.all({ dayTaskId })
  const wentOn = (begun: FlightRow, at: number) =>
    !isFinished(begun) && records.slice(at + 1).some(later => later.opobjid === begun.opobjid && isFinished(later))
  const id = records.filter(wentOn).map(begun => begun.id)
  if (id.length) await uavdb.transaction([flights.update({ id }, { opstatus: '2' })])
}

/** Run before each load: a flight may have ended while the client was closed. Flights by hand count before others. */
export async function updateTowerStatus(planId: string) {
  try {
    await closeBegun(planId)
    const open = (await planTowers.all(towersOf(planId))).filter(({ status }) => status && status !== '2')
    const flown = (flightType: string) =>
      flights.all({ dayTaskTowerId: open.map(({ id }) => id), flightType, spare_tab1: '1' })
    const onRoutes = await flown('2')
    const finished = onRoutes.filter(isFinished).map(({ opobjid }) => opobjid)
    // a pair that is to fly its route again may still have the record of one circuit, and must stay a pair
    const settled = open.filter(
      ({ ttsh_flag, tower_id: towerId, ttsh_ids: ttshIds }) =>
        ttsh_flag !== '1' || [towerId, partnerId({ towerId, ttshIds })].every(id => finished.includes(id)),
    )
    const theirs = onRoutes.filter(record => settled.some(({ id }) => id === record.dayTaskTowerId))
    const records = [...(await flown('1')), ...theirs]
    await follow(planId, records, ({ opstatus }) => ['1', '2'].find(status => status === String(opstatus)))
  } catch (failure) {
    tell(failure)
  }
}
/** The plan's flights that are over. */
export const finishedFlights = async (dayTaskId?: string) =>
  (await flights.all({ dayTaskId, opstatus: '2' })).map(({ id }) => id)
/**
 * Run after a flight over these towers. Records that were finished `before` do not count: when one circuit's record has
 * been deleted to fly both again, and the pilot turns back, that of the other circuit would mark both as done.
 */
export async function afterFlight(dayTaskId: string, towers: OfflineTower[], before: string[]) {
  const statusBy = (record: FlightRow) => (isFinished(record) ? '2' : '1')
  try {
    await closeBegun(dayTaskId)
    const records = (await flights.all({ dayTaskId })).filter(({ id }) => !before.includes(id))
    await follow(
      dayTaskId,
      records,
      statusBy,
      towers.map(({ id }) => id),
    )
  } catch (failure) {
    tell(failure)
  }
}

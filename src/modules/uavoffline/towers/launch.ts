import { context } from '@/core/context'
import { alert, busy, showToastTop } from '@/core/feedback'
import { partnerId } from '@/domain/flight/circuits'
import { fly, type Launch, partAddresses, storedMachine } from '@/domain/flight/machine'
import { routeEntries, sayNoRoute } from '@/domain/flight/pairRoutes'
import { finishedFlights, type OfflineTower } from '@/domain/flight/planProgress'
import { commonFlightType, sayNoTower } from '@/domain/flight/towerList'
import { type FlightRow, flights, isFinished } from '@/domain/local/flights'
import { pointListOf } from '@/domain/local/routes'
import type { Edition } from './editions'
import { getSelectTowers } from './partModel'

/**
 * The ways in which the flight app flies towers of a downloaded plan. `whenFinished` runs when the user is back from
 * the flight app, with the towers and the ids of the flights that had been finished before.
 */
export function launches(
  edition: Edition,
  major: string,
  whenFinished: (chosen: OfflineTower[], finishedBefore: string[]) => Promise<unknown>,
) {
  const prepare = <T>(work: () => Promise<T>) => (edition.preparing ? busy(edition.preparing, work) : work())

  async function start(launch: Launch, towers: object[], chosen: OfflineTower[]) {
    // the flight app reads the kind of patrol under three names
    const machine = storedMachine({ offlineFlag: 1, major, patrolTypeStatus: major, optype: major, ...partAddresses() })
    if (!machine) return
    const finishedBefore = await finishedFlights(chosen[0].dayTaskId)
    // 2: flights of a downloaded plan
    await fly(launch, { ...machine, type: 2, towers })
    await whenFinished(chosen, finishedBefore)
  }
  /** Gives each tower the points of its route, and the flight that it goes on with. Nothing when a route is missing. */
  async function getAutoFlightPoint(entries: OfflineTower[], begun: FlightRow[]) {
    const towers = []
    const flightOf = (towerId?: string) => begun.findLast(flight => flight.opobjid === towerId)
    for (const entry of entries) {
      // a flight over both circuits of a tower may be filed under either of them
      const flight = flightOf(entry.towerId) ?? flightOf(partnerId(entry))
      towers.push({ ...entry, opid: flight?.id, pointList: await pointListOf(entry.flightTowerId) })
    }
    return towers.every(tower => tower.pointList.length) ? towers : sayNoRoute()
  }

  async function uavFlay(chosen: OfflineTower[]) {
    if (!chosen.length) return sayNoTower()
    const towers = await prepare(() => getSelectTowers(chosen, edition.hasSignedGrades))
    if (towers) await start('manual', towers, chosen)
  }
  async function uavAutoFlay(chosen: OfflineTower[], begun: FlightRow[] = []) {
    if (!chosen.length) return sayNoTower()
    const autoXunShiTowers = await routeEntries(chosen)
    const towers = autoXunShiTowers && (await prepare(() => getAutoFlightPoint(autoXunShiTowers, begun)))
    if (towers) await start('autonomous', towers, chosen)
  }
  /** Continues begun towers as they were begun: on their routes ("2"), or by hand, and then with all their parts. */
  async function jiXuXunShi(chosen: OfflineTower[]) {
    if (!chosen.length) return void alert('继续巡视', '请选择要进行继续巡视的杆塔!')
    const all = await flights.all({ dayTaskTowerId: chosen.map(tower => tower.id) })
    // what a colleague has begun with this phone is flown anew: its record, and all photos in it, are in his name
    const own = all.filter(flight => flight.opuserid === context.user.id)
    const begun = own.length ? own : all
    if (!begun.length) return showToastTop('所选杆塔没有可继续的飞行记录')
    const flightType = commonFlightType(begun)
    if (!flightType) return
    const unfinished = own.filter(flight => !isFinished(flight))
    if (flightType === '2') await uavAutoFlay(chosen, unfinished)
    else await uavFlay(chosen)
  }
  return { uavFlay, uavAutoFlay, jiXuXunShi }
}

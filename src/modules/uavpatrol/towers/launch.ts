import { onScopeDispose, watch } from 'vue'
import { alert, busy, confirm, showToastTop } from '@/core/feedback'
import { baseOf, http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { useShown } from '@/core/screens'
import {
  confirmDownload,
  downloadEntries,
  fetchMachine,
  fly,
  type Launch,
  type Machine,
  partAddresses,
  towerAddresses,
} from '@/domain/flight/machine'
import { routeEntries, sayNoRoute } from '@/domain/flight/pairRoutes'
import { commonFlightType, sayNoTower } from '@/domain/flight/towerList'
import { flight } from '@/plugins/flight'
import { rethrowFault } from '@/plugins/phone'
import type { Edition } from './editions'
import type { TourRow, TowerParts, TowerRoute } from './requests'

/** The ways to hand a plan's towers to the flight app. `whenFinished` runs when the pilot is back from that app. */
export function launches(edition: Edition, major: string, whenFinished: () => Promise<unknown>) {
  const { server } = edition
  const calls = Object.entries(edition.calls).map(([name, path]) => [name, baseOf(server) + path])
  const config = {
    major,
    patrolTypeStatus: major,
    ...towerAddresses(),
    ...partAddresses(),
    ...Object.fromEntries(calls),
  }
  let machine: Machine | undefined
  /** The flight app's parameters. They are loaded when the list opens, or by the next launch if that has failed. */
  async function getmachine() {
    machine ??= await fetchMachine({ server, url: edition.machineUrl }, config)
    return machine
  }
  void getmachine()

  /** Ends the request of a launch when the pilot gives it up or leaves the screen: no flight starts behind his back. */
  let request: AbortController | undefined
  const giveUp = () => request?.abort()
  watch(useShown(), giveUp, { flush: 'sync' })
  onScopeDispose(giveUp)

  /** Asks for what the server has for each of the towers, and returns it by `towerId`; nothing when it refuses. */
  async function findFor<T extends { towerId: string }>(towers: TourRow[], name: string) {
    request = new AbortController()
    const { signal } = request
    if (!(await getmachine())) return
    const params = { towerIds: towers.map(tower => `${tower.towerId},`).join('') }
    const answer = await http<T[]>({ method: 'get', server, url: `${edition.partsUrl}/${name}`, params, signal })
    if (signal.aborted) return
    if (!ok(answer, '1')) return void showToastTop(refusalText(answer) || '未获取到杆塔的巡视数据，请稍后再试')
    return new Map<string | undefined, T>(asList(answer.t).map(entry => [entry.towerId, entry]))
  }
  async function withParts(towers: TourRow[]) {
    const parts = await findFor<TowerParts>(towers, 'findTourTowerParts')
    if (!parts) return
    return towers.map(tower => {
      const { towerPartsList, ttshOpParts } = parts.get(tower.towerId) ?? {}
      return { ...tower, opParts: towerPartsList, ...(ttshOpParts && { opParts_tt: ttshOpParts }) }
    })
  }
  async function withRoutes(entries: TourRow[]) {
    const routes = await findFor<TowerRoute>(entries, 'findAutoPathParts')
    if (!routes) return
    const towers = entries.map(tower => ({ ...tower, pointList: routes.get(tower.towerId)?.pointList }))
    return towers.every(tower => tower.pointList?.length) ? towers : sayNoRoute()
  }
  /** `type: 2` goes on with earlier flights: the flight app wants these as `towers` and as `ops`. */
  async function start(launch: Launch, work: Machine) {
    await fly(launch, { ...machine, ...work })
    await whenFinished()
  }

  async function uavFlay(chosen: TourRow[]) {
    if (!chosen.length) return sayNoTower()
    const towers = await busy('正在请求中,请稍后。。。', () => withParts(chosen), giveUp)
    if (towers) await start('manual', { towers })
  }
  async function uavAutoFlay(chosen: TourRow[]) {
    if (!chosen.length) return sayNoTower()
    const entries = await routeEntries(chosen)
    const towers = entries && (await withRoutes(entries))
    if (towers) await start('autonomous', { towers })
  }
  async function jiXuXunShi(chosen: TourRow[]) {
    if (!chosen.length) return void alert('继续巡视', '请选择要进行继续巡视的杆塔！')
    const flightType = commonFlightType(chosen)
    if (!flightType) return
    const isOnRoutes = flightType === '2'
    const entries = isOnRoutes ? await routeEntries(chosen) : chosen
    if (!entries || !(await confirm('继续巡视', '确定继续巡视吗？'))) return
    if (!isOnRoutes) {
      const towers = await withParts(entries)
      return towers && start('continueManual', { type: 2, towers, ops: towers })
    }
    const towers = await withRoutes(entries)
    if (!towers) return
    // `start` would wait a second for the last rows that the flight writes: here the list is loaded again at once
    await flight.autonomous({ ...machine, towers }).catch(rethrowFault)
    await whenFinished()
  }
  async function jixuXiazai(chosen: TourRow[]) {
    const isAgreed = await confirmDownload(chosen.some(record => record.needXiazaiFlag))
    if (!isAgreed || !(await getmachine())) return
    const ops = await downloadEntries(chosen.map(record => ({ ...record, opid: record.id })))
    await start('continueDownload', { type: 2, ops, towers: ops })
  }
  return { uavFlay, uavAutoFlay, jiXuXunShi, jixuXiazai }
}

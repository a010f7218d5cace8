import { onScopeDispose, watch } from 'vue'
import { alert, busy, confirm, showToastTop } from '@/core/feedback'
import { baseOf, http, ok } from '@/core/http'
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
import { refusalText } from '@/kit/list/serverPage'
import { flight } from '@/plugins/flight'
import { unlessFault } from '@/plugins/phone'
import type { Edition } from './editions'
import type { TourRow, TowerParts, TowerRoute } from './requests'

/** The ways to hand a plan's towers to the flight app; `whenFinished` runs when it has returned. */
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
  /** Asked for when the list opens, and again by a launch where that has failed. */
  async function getmachine() {
    machine ??= await fetchMachine({ server, url: edition.machineUrl }, config)
    return machine
  }
  void getmachine()

  /** A launch that is given up, or whose screen is left or covered, must not start a flight when its answer comes. */
  let asking: AbortController | undefined
  const giveUp = () => asking?.abort()
  watch(useShown(), giveUp, { flush: 'sync' })
  onScopeDispose(giveUp)

  /** What the server has for each of the towers, by `towerId`; nothing, and a message, when it refuses. */
  async function findFor<T extends { towerId: string }>(towers: TourRow[], name: string) {
    asking = new AbortController()
    const { signal } = asking
    if (!(await getmachine())) return
    const params = { towerIds: towers.map(tower => `${tower.towerId},`).join('') }
    const answer = await http<T[]>({ method: 'get', server, url: `${edition.parts}/${name}`, params, signal })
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
  async function start(launch: Launch, work: Machine) {
    await fly(launch, { ...machine, ...work })
    await whenFinished()
  }

  async function uavFlay(chosen: TourRow[]) {
    if (!chosen.length) return sayNoTower()
    const towers = await busy('正在请求中,请稍后。。。', 60_000, () => withParts(chosen), giveUp)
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
    const entries = flightType === '2' ? await routeEntries(chosen) : flightType && chosen
    if (!entries || !(await confirm('继续巡视', '确定继续巡视吗？'))) return
    if (flightType !== '2') {
      const towers = await withParts(entries)
      return towers && start('continueManual', { type: 2, towers, ops: towers })
    }
    const towers = await withRoutes(entries)
    if (!towers) return
    // without `start`, which waits a second for the flight's last rows: the list is loaded again at once
    await flight.autonomous({ ...machine, towers }).catch(unlessFault)
    await whenFinished()
  }
  async function jixuXiazai(chosen: TourRow[]) {
    if (!(await confirmDownload(chosen.some(record => record.needXiazaiFlag))) || !(await getmachine())) return
    const ops = await downloadEntries(chosen.map(record => ({ ...record, opid: record.id })))
    await start('continueDownload', { type: 2, ops, towers: ops })
  }
  return { uavFlay, uavAutoFlay, jiXuXunShi, jixuXiazai }
}

/*
 * Builds the list screen for the towers of one downloaded plan, from which flights are started.
 * Loading page 1 brings the statuses up to date, reads the towers and, for a limited range,
 * measures and sorts them by distance. The promise of that load is kept in `nearby`, which later
 * pages and the tab counts read, so page 1 has to be requested before either. After a flight the
 * statuses are written first and the screen is restarted, which starts the cycle again.
 */
import { ref } from 'vue'
import { metresBetween } from '@/core/distance'
import { pick } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { goto } from '@/core/screens'
import { worksOn } from '@/domain/danger/dayPlan'
import type { OfPlan } from '@/domain/flight/dayPlan'
import { afterFlight, type OfflineTower, readTowers, updateTowerStatus } from '@/domain/flight/planProgress'
import { type Start, toPatrol, towerList, towerLook, unfinished } from '@/domain/flight/towerList'
import { distanceBand } from '@/domain/local/towers'
import type { ListScreen } from '@/kit/list'
import { uavXunShiTowerDistance } from './assumed'
import { editions } from './editions'
import { launches } from './launch'

/**
 * Infinity is truthy, so this choice passes the `if (chosen)` in `showSetting` like a number of
 * metres.
 */
const everywhere = Infinity
const rangeText = (metres: number) => (metres === everywhere ? '全部' : `${metres / 1000}公里以内`)

/** The towers `within` so many metres of the phone, the nearest first. From `limit` metres on, none can be chosen. */
async function queryDistance(towers: OfflineTower[], within: number, limit: number) {
  const { latitude, lontitude } = await getPosition()
  const measured = towers.map(tower => {
    // A tower without coordinates is measured to 0, 0, which normally puts it beyond a finite
    // range.
    const distanceNum = metresBetween(latitude, lontitude, tower.latitude_gps ?? 0, tower.longitude_gps ?? 0)
    // With a limit of Infinity no finite distance reaches it, so no tower is marked.
    const isExceed = distanceNum >= limit ? ('1' as const) : undefined
    return { ...tower, distanceNum, distance: distanceBand(distanceNum, ''), isExceed }
  })
  return measured.filter(tower => tower.distanceNum <= within).sort((a, b) => a.distanceNum - b.distanceNum)
}

/** The towers of a downloaded plan that are still to be flown. */
export function offlineTourCtrl({ item, type, kind }: OfPlan & { kind: keyof typeof editions }) {
  const edition = editions[kind]
  worksOn(item.id)
  const tabs = [toPatrol, unfinished]
  const towerDistance = ref(3000)
  const isAllFlown = ref(false)
  // The callback uses `screen`, which is declared further down, so it must not run before this
  // function has got that far.
  const { uavFlay, uavAutoFlay, jiXuXunShi } = launches(edition, type, async (chosen, finishedBefore) => {
    await afterFlight(item.id, chosen, finishedBefore)
    await screen.restart()
  })

  async function loadDayTaskTowers(within: number): Promise<OfflineTower[]> {
    // Has to finish before `readTowers`, which returns the stored statuses.
    await updateTowerStatus(item.id)
    const towers = await readTowers(item, edition.withRoutes)
    // Judged on the whole plan before the distance filter, so that `empty` can tell a finished
    // plan from a narrow range. The length is tested because `every` is true for an empty list.
    isAllFlown.value = towers.length > 0 && towers.every(({ status }) => status === '2')
    // Needs no position: the towers keep their order along the line and get no distance.
    if (within === everywhere) return towers
    return queryDistance(towers, within, edition.withLimit ? await uavXunShiTowerDistance() : Infinity)
  }
  /** All towers in range, loaded with the first page. Further pages and the tabs' counts are taken from them. */
  let nearby: Promise<OfflineTower[]>
  const inTab = async (tab: string) => (await nearby).filter(tower => tower.status === tab)

  /** The user chooses how far away towers are listed. */
  async function showSetting() {
    // The editions give kilometres: 3 becomes 3000 and is shown as 3公里以内.
    const chosen = await pick('杆塔距离', [...edition.distances.map(km => km * 1000), everywhere], rangeText)
    if (chosen) towerDistance.value = chosen
    return chosen
  }
  function starts(tab: string): Start<OfflineTower>[] {
    const byHand = ['手动飞行', uavFlay] as const
    if (!edition.withRoutes) return [byHand]
    // a tower whose route cannot be flown to its end is finished by hand
    return tab === unfinished.code ? [byHand, ['继续巡视', jiXuXunShi]] : [['自主飞行', uavAutoFlay], byHand]
  }

  const screen: ListScreen<OfflineTower> = towerList<OfflineTower>({
    type,
    tabs: {
      items: tabs,
      async counts() {
        const counts = await Promise.all(tabs.map(async ({ code }) => [code, (await inTab(code)).length]))
        return Object.fromEntries(counts)
      },
    },
    async pages({ pageNo, tab }) {
      // Replaced on page 1 alone, so later pages are cut from the same list and do not shift.
      if (pageNo === 1) nearby = loadDayTaskTowers(towerDistance.value)
      const towers = await inTab(tab)
      // With a page size of 10 and 25 towers, page 3 has the end 30, gives the last 5 rows and
      // reports no more.
      const end = pageNo * edition.pageSize
      return { rows: towers.slice(end - edition.pageSize, end), more: end < towers.length }
    },
    // A getter, because `isAllFlown` is known only after a load.
    get empty() {
      return isAllFlown.value ? '杆塔已全部巡视，未上传的记录在“机巡上传”中' : '所选距离内暂无杆塔'
    },
    row: tower => ({
      ...towerLook(tower, edition.withRoutes),
      right: tower.distance,
      tone: tower.isExceed ? 'bad' : 'main',
    }),
    refuse: tower => tower.isExceed && '您距离该杆塔超过限制距离,不能选择!',
    withoutAll: true,
    starts,
    check: edition.withCheck ? tower => goto('uavProvinceJiaYanTower_offline', { item: tower }) : undefined,
    corner: () => ({ label: `距离：${rangeText(towerDistance.value)}`, run: showSetting, after: 'reload' }),
  })
  return screen
}

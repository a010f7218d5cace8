import { reactive, shallowRef } from 'vue'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { figure } from '@/kit/chart/charts'
import { loadOnce, together } from '@/kit/load'
import { rateCodes } from './assumed'
import { colors, type Figure, getXsSumTj, openTowers, type RateRow, rateText, type Ring, ringsOf } from './rates'

interface CameraCounts {
  /** How often each camera's pictures are to be looked at in a cycle. */
  xunshiTimes?: Figure
  list?: Partial<Record<'xunShiSum' | 'firstXunshi' | 'secondXunshi' | 'threeXunshi' | 'xunshiRate', Figure>>[]
}
const wholeNumber = (count: unknown) => Math.trunc(figure(count) ?? 0)
/**
 * The patrols by camera: how many each camera needs in a cycle (yxcs), how many are due in all (yxzl), done (yxsl) and
 * not done (wxsl), and the number of cameras (wpzl). If the server does not say how many are due, `yxzl` and `wxsl` are
 * unknown.
 */
function cameraFigures({ xunshiTimes, list }: CameraCounts) {
  const [row] = asList(list)
  if (!row) return
  const isKnown = figure(row.xunShiSum) !== undefined && figure(xunshiTimes) !== undefined
  const yxzl = isKnown ? wholeNumber(row.xunShiSum) * wholeNumber(xunshiTimes) : undefined
  const yxsl = wholeNumber(row.firstXunshi) + wholeNumber(row.secondXunshi) + wholeNumber(row.threeXunshi)
  // cameras may have been patrolled more often than they have to
  const wxsl = yxzl === undefined ? undefined : Math.max(0, yxzl - yxsl)
  const rate: Ring = { label: '微拍巡视率', color: '#1890FF', middle: rateText(row.xunshiRate) }
  const ring: Ring = wxsl === undefined ? rate : { ...rate, rest: wxsl, done: yxsl, verb: '完成' }
  return { yxcs: xunshiTimes, yxzl, yxsl, wxsl, wpzl: row.xunShiSum, ring }
}

const arrivalRing = (rest?: Figure, done?: Figure, middle?: Figure): Ring => ({
  label: '杆塔到位率',
  color: colors.arrival,
  rest,
  done,
  middle,
  verb: '到达',
})
/** Of these rows `zgts`, `zyzgts` and `zxzgts` are the towers that were not patrolled. */
export const stationRings = (row: RateRow) => ringsOf(row, [row.zyzgts, row.zyyxsgts], [row.zxzgts, row.zxyxsgts])

const tiles = [
  { label: '机巡', state: 'rxJxStatistics', jrTjtype: rateCodes.machine },
  { label: '人巡', state: 'rxJxStatistics', jrTjtype: rateCodes.manual },
  { label: '专业', state: 'zyZxStatistics', jrTjtype: rateCodes.professional },
  { label: '专项', state: 'zyZxStatistics', jrTjtype: rateCodes.specialised },
] as const

/** The patrol rates of the station `item`. Without one, those of all stations together and of each. */
export function xsStatisticsCtrl({ item }: { item?: RateRow }) {
  const view = reactive({
    arrival: undefined as Ring | undefined,
    /** One for each of the `tiles`. */
    rates: [] as (Figure | undefined)[],
    stations: [] as RateRow[],
  })
  /** "1" asks for the towers of all stations, followed by a rate for each of the `tiles`. */
  async function getXsSumTjData() {
    const [towers, ...rates] = await getXsSumTj({ tjtype: '1' }, 25_000)
    if (!towers) return false
    const [rest, done] = [figure(towers.wxs) ?? 0, figure(towers.yxsgts) ?? 0]
    view.arrival = arrivalRing(rest, done, rest + done ? `${((100 * done) / (rest + done)).toFixed(2)}%` : undefined)
    view.rates = rates.map(row => row.gtddl)
  }
  async function showStation(station: RateRow) {
    view.arrival = arrivalRing(station.zgts, station.yxsgts, station.gtddl)
    view.rates = [station.uavddl, station.rxddl, station.zyxsl, station.zxxsl]
  }
  /** "7" asks for a row of each station. */
  async function getYjzXsSumTj() {
    view.stations = await getXsSumTj({ tjtype: '7' }, 25_000)
    return view.stations.length > 0
  }

  const cameras = shallowRef<ReturnType<typeof cameraFigures>>()
  async function getWpData() {
    const request = item
      ? { url: '/trans/getWeiPaiXunshiStatisticsByOffice', params: { officeId: item.officeId }, timeout: 10_000 }
      : { url: '/trans/getXsStatistics' }
    const answer = await httpBare<CameraCounts>({ method: 'get', ...request })
    cameras.value = cameraFigures(answer)
    return !!cameras.value
  }

  const stations = item ? undefined : loadOnce(getYjzXsSumTj)
  const overview = loadOnce(() => (item ? showStation(item) : getXsSumTjData()))
  const camerasLoaded = loadOnce(getWpData)
  /** The page of one station has opened with its row. The row of now comes with those of the others. */
  async function renewStation({ officeId }: RateRow) {
    const rows = await getXsSumTj({ tjtype: '7' }, 25_000)
    const row = rows.find(station => station.officeId === officeId)
    if (row) await showStation(row)
  }
  whenOutdated(() => together([item ? renewStation(item) : overview.again(), stations?.again(), camerasLoaded.again()]))

  const ofStation = { item, deptId: item?.officeId }
  return {
    title: item ? `${item.officeName ?? ''}巡视统计` : '巡视管理',
    view,
    cameras,
    stations,
    overview,
    camerasLoaded,
    tiles: tiles.map(({ label, state, jrTjtype }) => ({ label, open: () => goto(state, { jrTjtype }) })),
    /** The buttons that list the towers of a station. */
    towers: item && [
      { label: '全部杆塔', open: () => openTowers('xsTowerDetail', '全部杆塔', ofStation) },
      { label: '专业杆塔', open: () => openTowers('xsMajorTowerDetail', '专业巡视', { ...ofStation, major: '1' }) },
      { label: '专项杆塔', open: () => openTowers('xsMajorTowerDetail', '专项巡视', { ...ofStation, major: '2' }) },
    ],
  }
}

/*
 * Keeps recorded tracks that lead to towers, each with its points and marks, in one list per world
 * that starts with generated examples. A client uploads a track in steps: the record first, then
 * coordinates and marks, which are refused while no track with that id exists. Points and marks
 * are stored under the keys the client sends, so repeating a step overwrites instead of
 * duplicating. Queries by tower, by name and by track id all read this list, and deleting takes
 * the track out together with its points and marks.
 */
import { type Answers, no, page, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { pictureTypes } from '../session/uploads'
import { metres, part, type Tower, type World } from '../world'
import type { CloudMark, CloudTrack } from '@/modules/maps/tracks/requests'

addMenus('地图', 830, ['轨迹采集', 'guijicaiji'], ['轨迹记录', 'guijiList'])

type Params = Record<string, string>
interface Point {
  id: string
  /**
   * The place in the track. Points may arrive in any order, so reading sorts by this.
   */
  sort: number
  lntGps: number
  latGps: number
}
interface Recorded {
  track: CloudTrack
  /** By their ids, and the marks by their numbers: what a second try sends again is there once. */
  points: Map<string, Point>
  marks: Map<string, CloudMark>
}

/**
 * `from` is where the way starts, in degrees east and north of the tower. The speed only serves to
 * work out `longTime` from the length.
 */
const ways = [
  { name: '村口小路', type: 2, userId: 'u-zhaolei', from: [-0.011, -0.008], metresASecond: 1.1 },
  { name: '防火道', type: 1, userId: 'u-wangfang', from: [0.016, -0.013], metresASecond: 6 },
]
/** A winding way that ends at the tower. */
function wayTo(tower: Tower, { name, type, userId, from: [east, north], metresASecond }: (typeof ways)[number]) {
  const id = `g-${tower.id}-${type}`
  // `left` falls from 1 to 0 over 81 points. The offset and the bend shrink to zero with it, since
  // the sine of 0 is 0, so the last point is exactly the tower; halfway, at `sort` 40, half of the
  // offset remains.
  const points = Array.from({ length: 81 }, (_, sort): Point => {
    const left = 1 - sort / 80
    const bend = Math.sin(left * 11) * 0.0012
    const [lntGps, latGps] = [Number(tower.jdgps) + east * left + bend, Number(tower.wdgps) + north * left - bend]
    return { id: `${id}-${sort}`, sort, lntGps, latGps }
  })
  // Adds up the distances between neighbours. Because of `slice(1)`, index `at` in the shortened
  // list is the predecessor of `to` in the full one.
  const length = points
    .slice(1)
    .reduce((sum, to, at) => sum + metres(points[at].latGps, points[at].lntGps, to.latGps, to.lntGps), 0)
  const mark = (at: number, more: CloudMark) => ({ jdGps: points[at].lntGps, wdGps: points[at].latGps, ...more })
  const track = {
    id,
    type,
    userId,
    name: `${name}到${tower.towerNo}号塔`,
    startAddr: `泉城市历山区${name}起点`,
    dishizouxiang: '1',
    targetTowerId: tower.id,
    targetTowerName: tower.towerName,
    distanceAll: Math.round(length),
    longTime: Math.round(length / metresASecond),
  }
  const marks = new Map([
    ['1', mark(20, { type: 1, filepath: '', remarks: '过石桥后左转，雨后路滑' })],
    ['2', mark(55, { type: 2, filepath: '/img/photo.jpg', remarks: '从这里能看到杆塔' })],
  ])
  return { track, points: new Map(points.map(point => [point.id, point])), marks }
}
/** The newest first. */
const recorded = part((world): Recorded[] => {
  // On every line the third tower gets both ways and the thirteenth only the first, so tests can
  // meet a tower with two tracks, with one and with none.
  const remote = world.lines.flatMap(line => line.towers.filter(({ orders }) => orders === 3 || orders === 13))
  return remote.flatMap(tower => ways.slice(0, tower.orders === 3 ? 2 : 1).map(way => wayTo(tower, way)))
})
const find = (world: World, id: string) => recorded(world).find(({ track }) => track.id === id)
export const tracksTo = (world: World, towerId: string) =>
  recorded(world).flatMap(({ track }) => (track.targetTowerId === towerId ? [track] : []))

function keepMark(world: World, { placemarkId, trackNoStr, jdGps, wdGps, remarks }: Params, more: CloudMark) {
  const marks = find(world, placemarkId)?.marks
  if (!marks || !trackNoStr || !jdGps || !wdGps) return no('标记保存失败，参数不完整')
  // A mark with a known number replaces the earlier one. `more` comes last, so the type and file
  // path set by the caller win.
  marks.set(trackNoStr, { jdGps, wdGps, remarks, ...more })
  return yes()
}
pictureTypes.guiji = (filepath, params, world) => keepMark(world, params, { type: Number(params.fileType), filepath })

/** Tracks that lead to towers. */
export const answers: Answers = {
  'GET /bas/getAllLine': replacing(({ status }, world, _call, replaced) =>
    status === '2' ? { dianyaList: world.dictionaries.VOLTAGE_GRADE } : replaced(),
  ),
  'GET /bas/getTowerByTowerName': ({ lineId }, world) => world.lines.find(line => line.id === lineId)?.towers ?? [],

  'GET /bas/checkHaveGJDH': ({ id }, world) => (tracksTo(world, id).length ? 'Y' : 'N'),
  'GET /bas/getGuijiListByTowerId': ({ targetTowerId, id }, world) =>
    tracksTo(world, targetTowerId).filter(track => !id || track.id === id),
  'GET /bas/getGuijiPointByGuijiId'({ id }, world) {
    const one = find(world, id)
    // The map keeps the order of arrival, hence the sort. For an unknown id the list is empty and
    // the answer below is undefined.
    const pointList = [...(one?.points.values() ?? [])].sort((a, b) => a.sort - b.sort)
    return one && { pointList, markList: [...one.marks.values()] }
  },
  'GET /bas/getGuijiRecordList'({ pageNo, pageSize, name = '' }, world) {
    const found = recorded(world).flatMap(({ track }) => (track.name?.includes(name) ? [track] : []))
    return page(found, pageNo, pageSize).t.list
  },
  'GET /bas/deleteGuijiById'({ id }, world, { user }) {
    const one = find(world, id)
    // Only the user who recorded a track may delete it; anybody else gets the same refusal as for
    // an unknown id.
    if (!one || one.track.userId !== user!.id) return no('删除失败')
    recorded(world).splice(recorded(world).indexOf(one), 1)
    return yes()
  },

  'POST /bas/uploadGuijiRecord'(params, world) {
    const { id, type, name, userId, startAddr, dishizouxiang, targetTowerId, targetTowerName } = params
    if (!id || !userId || !world.tower(targetTowerId)) return no('轨迹保存失败，参数不完整')
    const figures = { distanceAll: Number(params.distanceAllStr ?? 0), longTime: Number(params.longTimeStr ?? 0) }
    const track = { id, type, name, userId, startAddr, dishizouxiang, targetTowerId, targetTowerName, ...figures }
    const known = find(world, id)
    // Sending a known id again replaces just the track's data; points and marks uploaded so far
    // stay.
    if (known) known.track = track
    else recorded(world).unshift({ track, points: new Map(), marks: new Map() })
    return yes()
  },
  'POST /bas/uploadGuijiZuobiao'(_params, world, { json }) {
    if (!json?.zuobiaoList?.length) return no('坐标保存失败，参数不完整')
    for (const { id, placemarkId, sortStr, lntGps, latGps } of json.zuobiaoList) {
      // Every point names its own track, so one upload may serve several. Points before a refused
      // one stay stored, and sending the list again overwrites them by id.
      const points = find(world, placemarkId)?.points
      if (!points || !id) return no('坐标保存失败，参数不完整')
      points.set(id, { id, sort: Number(sortStr), lntGps, latGps })
    }
    return yes()
  },
  'POST /bas/uploadGuijiMark': (params, world) => keepMark(world, params, { type: 1, filepath: '' }),
}

import { computed, shallowRef } from 'vue'
import { context } from '@/core/context'
import { busy, pick, toast } from '@/core/feedback'
import { http, httpBare, type Params } from '@/core/http'
import { asList, setting } from '@/core/locals'
import { gotoZYQD } from '@/domain/towers/navigation'
import type { Degrees, MapTower } from '@/domain/towers/records'
import { goto } from '@/core/screens'
import { type FieldMap, type MapInfo, point, type Point } from '@/kit/map/map'
import { pictures } from '@/kit/map/pictures'
import { known, type Window } from './windows'

interface TowerLine {
  id: string
  lineName: string
  towers: MapTower[]
}
/** Towers by line, in the order of each line's first tower. */
export function groupByLine(towers: readonly MapTower[]): TowerLine[] {
  const lines = new Map<string, TowerLine>()
  for (const tower of towers) {
    const { lineId: id, lineName } = tower
    if (!lines.has(id)) lines.set(id, { id, lineName, towers: [] })
    lines.get(id)!.towers.push(tower)
  }
  return [...lines.values()]
}

export function gotoDefectsReport(id: string, towerName: string) {
  const state = String(setting('setting_YJDangerFlag')) === '0' ? 'defectsReport' : 'defectsReportYJ'
  goto(state, { item: { id, towerName } })
}

type Text = string | number | null
/** A tower's build, its condition ("0" in `isDanger` is healthy) and its patrols. */
interface TowerData {
  towermodel?: Text
  towertexture?: Text
  towernature?: Text
  practicalheight?: Text
  wholeheight?: Text
  realheight?: Text
  isDanger?: Text
  optime?: Text
  username?: Text
  unitName?: Text
  moblieno?: Text
  status?: Text
  wxjts?: Text
  avgzq?: Text
  xscs?: Text
}
/** What the window of a tower tells of it. */
export function towerLines(tower: TowerData, lineName: string): NonNullable<MapInfo['lines']> {
  const of = (field: keyof TowerData) => known(tower[field], '')
  const healthy = of('isDanger') === '0'
  return [
    `杆塔型式:${of('towermodel')}`,
    `所属线路：${lineName}`,
    { text: `健康情况:${healthy ? '杆塔健康' : '杆塔有风险'}`, tone: healthy ? 'good' : 'bad' },
    `杆塔材质：${of('towertexture')}`,
    `杆塔性质：${of('towernature')}`,
    `呼高：${of('practicalheight')}, 全高：${of('wholeheight')}`,
    `高程：${known(tower.realheight)}`,
    `最后巡检时间：${of('optime')}`,
    `巡检人：${of('username')}  班组：${of('unitName')}`,
    `巡检人电话：${of('moblieno')}`,
    `巡检状态：${of('status')}`,
    `上次巡检至今日(天)：${of('wxjts')}`,
    `平均巡检周期(天)：${of('avgzq')}`,
    `历史巡检次数：${of('xscs')}`,
  ]
}
const towerWindow = ({ id, towerName }: MapTower, lineName: string): Window => ({
  title: towerName,
  async load() {
    const data = await httpBare<TowerData[]>({
      method: 'get',
      url: '/bas/getTowerDataForMap',
      params: { id },
    })
    const [tower] = asList(data)
    return tower ? towerLines(tower, lineName) : ['暂无数据']
  },
  links: [
    { text: '开始巡视>>>', go: () => gotoZYQD({ id, towerName }) },
    { text: '上报风险>>>', go: () => gotoDefectsReport(id, towerName) },
  ],
})

/** The towers on a map: those it opens with, those around a point, and a line that was searched for. */
export function mapTowers(map: FieldMap) {
  const wires = map.layer('lines')
  const marks = map.layer('towers')
  const lines = shallowRef<TowerLine[]>([])
  const canYjqdTowers = computed(() => lines.value.flatMap(line => line.towers).filter(tower => !tower.canzxxs))
  /** The tower that was searched for. */
  let chosen = ''

  function addTowers({ lineName, towers }: TowerLine) {
    const path: Point[] = []
    for (const tower of towers) {
      const { id, towerName: name, towerNo, jdgps, wdgps } = tower
      const at = point(jdgps, wdgps)
      if (!at) continue
      path.push(at)
      const look = id === chosen ? { picture: pictures.towerChosen, front: true } : { picture: pictures.tower }
      marks.put([{ id, at, name, ...look, label: towerNo && `#${towerNo}`, data: towerWindow(tower, lineName) }])
    }
    if (path.length < 2) return
    const data: Window = { title: lineName }
    wires.put([{ id: `${towers[0].id} ${towers.at(-1)!.id}`, path, color: '#0b4f8a', width: 3, data }])
  }
  function draw(towers: readonly MapTower[]) {
    lines.value = groupByLine(towers)
    for (const line of lines.value) addTowers(line)
  }

  async function around(longitudeBaidu?: Degrees, latitudeBaidu?: Degrees) {
    const params = { longitudeBaidu, latitudeBaidu, userid: context.user.id, taskFlag: 1 }
    return (await http<MapTower[] | undefined>({ method: 'get', url: '/map/chooseSignTower', params })).t
  }
  /** Adds the towers around a point to those that are there. */
  async function queryTowerByDrag({ x, y }: { x: number; y: number }) {
    const towers = await around(x, y)
    if (towers) draw(asList(towers))
  }

  const find = (params: Params) =>
    httpBare<{ towers?: MapTower[]; line?: { id: string; lineName: string } }>({
      method: 'get',
      url: '/bas/getTowerAndLine',
      params,
    })
  /** Finds towers by name; the chosen one is shown with its whole line. */
  async function serchTowers(towerName: string) {
    if (!towerName.trim()) return
    const found = asList((await busy('加载中...', 60_000, () => find({ towerName }))).towers)
    if (!found.length) return toast('没有找到符合名称的杆塔', 'bottom')
    const tower = await pick('', found, one => one.towerName)
    if (!tower) return
    const { towers, line } = await busy('加载中...', 60_000, () => find({ lineId: tower.lineId }))
    if (asList(towers).length) showTowers(towers!, line?.lineName ?? '', tower.id)
  }
  function showTowers(towers: MapTower[], lineName: string, towerId: string) {
    marks.change(chosen, { picture: pictures.tower, front: false })
    chosen = towerId
    addTowers({ id: towers[0].lineId, lineName, towers })
    const mark = marks.items.get(towerId)
    if (mark && 'at' in mark) map.moveTo(mark.at, Math.max(map.zoom, 15))
  }

  return { marks, draw, canYjqdTowers, queryTowerByDrag, serchTowers }
}

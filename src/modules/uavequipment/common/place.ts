import { onScopeDispose } from 'vue'
import { metresBetween } from '@/core/distance'
import { choose } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { type Answers, ask } from '@/core/screens'
import { mapTowers } from '@/domain/maps/towers'
import { showWindow, type MapWindow } from '@/domain/maps/windows'
import { createMap, type FieldMap, type Point, point } from '@/kit/map/map'
import { pictures } from '@/kit/map/pictures'
import { pickOne } from '@/kit/pick/pickRows'
import { pickTree } from '@/kit/pick/pickTree'
import { askStore, post, waiting } from './service'

/** Where something happened: at a tower, or anywhere on the map. */
export interface Place {
  towerId: string
  towerName: string
  place: string
}
interface TowerRow {
  id: string
  towerName?: string
}
interface LineRow {
  id: string
  lineName?: string
  name?: string
}
const atTower = ({ id: towerId, towerName = '' }: TowerRow): Place => ({ towerId, towerName, place: towerName })

async function searchTower() {
  const tower = await pickOne<TowerRow>({
    title: '搜索杆塔',
    placeholder: '请输入杆塔名称',
    empty: '输入名称，查找杆塔',
    async pages(_pageNo, towerName) {
      const answer = towerName && (await post<TowerRow[]>('getTowerList', { params: { towerName } }))
      return { rows: answer && ok(answer, '0') ? asList(answer.t) : [], more: false }
    },
    label: tower => tower.towerName ?? '',
    idOf: tower => tower.id,
  })
  return tower && atTower(tower)
}
/** A tower by its line. */
async function choseTower() {
  const lines = await waiting(async () => asList((await post<LineRow[]>('getTowerList')).t))
  const [picked] =
    (await pickTree<LineRow & TowerRow>({
      title: '选择杆塔',
      roots: lines,
      async children({ id }) {
        const answer = await askStore<TowerRow[]>('geTowerByLine', { id })
        return ok(answer, '0') ? asList(answer.t) : undefined
      },
      leaf: node => !lines.includes(node),
      label: ({ towerName, lineName, name }) => towerName ?? lineName ?? name ?? '',
    })) ?? []
  return picked && atTower(picked.node)
}

const ways = [
  { text: '按名称搜索杆塔', go: searchTower },
  { text: '按线路选择杆塔', go: choseTower },
  { text: '在地图上选择', go: () => ask('gdMap') },
]
/** Lets the user say where it happened, in one of three ways. */
export async function choosePlace() {
  const index = await choose('事故地点', ways)
  return index === undefined ? undefined : ways[index].go()
}

const degrees = ([lng, lat]: Point) => `东经${lng.toFixed(5)}°，北纬${lat.toFixed(5)}°`

/** The map on which a place is chosen: a tower, or the bare ground for what lies away from the line. */
export function gdMapCtrl({ answer }: Answers<Place>) {
  const choice = (text: string, place: Place) => [{ text, go: () => answer?.(place) }]
  const map: FieldMap = createMap({
    tapped(item, at) {
      if (item?.data) return showWindow(map, item, at)
      const place = degrees(at)
      map.info = { at, title: place, links: choice('选择此位置', { towerId: '', towerName: '', place }) }
    },
    rested,
  })
  const towers = mapTowers(map, (tower, lineName): MapWindow => ({
    title: tower.towerName,
    lines: [lineName],
    links: choice('选择此杆塔', atTower(tower)),
  }))
  towers.wires.tappable = false
  const me = map.layer('me')
  me.tappable = false

  // a second after the map was moved, the towers around its middle are loaded; on a wide view none are
  let loadedAt: Point | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))
  function rested() {
    const [x, y] = map.center
    const isNear = !!loadedAt && metresBetween(loadedAt[1], loadedAt[0], y, x) < 100
    if (timer || isNear || map.zoom <= 12) return
    timer = setTimeout(() => {
      timer = undefined
      loadedAt = map.center
      void towers.queryTowerByDrag({ x: loadedAt[0], y: loadedAt[1] })
    }, 1000)
  }
  async function locate() {
    const fix = await getPosition()
    const at = point(fix.lontitude, fix.latitude)
    if (at) {
      me.put([{ id: 'me', at, picture: pictures.me, front: true }])
      map.moveTo(at)
    }
    rested()
  }
  void locate()
  return { map, locate, search: towers.serchTowers }
}

import { reactive, ref, shallowRef } from 'vue'
import { alert } from '@/core/feedback'
import { getUnitId } from '@/core/helpers'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import type { Degrees } from '@/domain/towers/records'
import { type Loading, loadOnce } from '@/kit/load/loadOnce'
import { type FieldMap, type MapItem, point } from '@/kit/map/map'
import { type StaffKind, staffKinds } from './people'
import { dangerPictures, staffPictures } from './pictures'
import { known, type Window } from './windows'

interface MapDanger {
  id?: string
  recordJdGps?: Degrees
  recordWdGps?: Degrees
  /** "1" a hazard, else a defect. */
  dangerRecordType?: string | number
  towerNo?: string
  lineName?: string
  unitName?: string
  checkObjTypeStr?: string
  checkObjTypeDescStr?: string
  empName?: string
  recordStartTimeStr?: string
  recordPosition?: string
  weather?: string
  recordRemarks?: string
}
interface Placemark {
  id?: string
  /** "1" a special area, "2" a route. */
  type?: string | number
  name?: string
  pointsArray?: string
  pointNums?: string | number
  polygonClass?: string | number
  polylineClass?: string | number
  polyStyleColor?: string
  lineStyleColor?: string
  lineStyleWidth?: string | number
}
interface Drawn {
  /** The map layer that it goes to. */
  layer: string
  item: MapItem
}

/** An open hazard or defect. */
export function dangerMark(danger: MapDanger, id: string): Drawn | undefined {
  const at = point(danger.recordJdGps, danger.recordWdGps)
  if (!at) return
  const hazard = String(danger.dangerRecordType) === '1'
  const layer = hazard ? 'yinhuan_items' : 'quexian_items'
  const of = (field: keyof MapDanger) => known(danger[field], '')
  const kind = hazard ? '隐患' : '缺陷'
  const data: Window = {
    title: '风险信息',
    lines: [
      kind,
      `杆塔塔号:#${of('towerNo')}`,
      `所属线路:${of('lineName')}`,
      `所属班组:${of('unitName')}`,
      `基础单元:${known(danger.checkObjTypeStr)}`,
      `风险描述:${known(danger.checkObjTypeDescStr)}`,
      `发现人:${of('empName')}`,
      `发现时间:${of('recordStartTimeStr')}`,
      `发现地点:${known(danger.recordPosition)}`,
      `发现天气:${known(danger.weather)}`,
      `备注:${known(danger.recordRemarks)}`,
    ],
  }
  const name = `${kind} ${of('checkObjTypeDescStr')}`
  return { layer, item: { id, at, name, picture: dangerPictures[layer], data } }
}

/** "longitude,latitude", joined by "-". */
const readPoints = (text: unknown) =>
  String(text ?? '')
    .split('-')
    .map(pair => point(...(pair.split(',') as [string, string])))
    .filter(at => at !== undefined)
const hex = (color: unknown) => (/^#?([0-9a-f]{6})$/i.exec(String(color))?.[1] ?? 'c22020').replace(/^/, '#')

/** A special area, or a route that somebody has recorded; nothing for kinds that the map doesn't know. */
export function placemark(place: Placemark, id: string): Drawn | undefined {
  const points = readPoints(place.pointsArray)
  const area = String(place.type) === '1'
  if (!points.length || (!area && String(place.type) !== '2')) return
  const kind = area
    ? String(place.polygonClass) === '1'
      ? '毛竹区'
      : '覆冰区'
    : String(place.polylineClass) === '1'
      ? '行车轨迹'
      : '徒步轨迹'
  const data: Window = { title: kind, lines: [`名称:${known(place.name, '')}`, `坐标:${known(place.pointNums, '')}个`] }
  const shared = { id, width: Number(place.lineStyleWidth) || 3, data }
  if (!area) return { layer: 'guiji_items', item: { ...shared, path: points, color: hex(place.lineStyleColor) } }
  const color = hex(place.polyStyleColor)
  return { layer: 'quyu_items', item: { ...shared, ring: points, color, fill: `${color}80` } }
}

/** What the map can show beside towers and channels. */
const switches = [
  ...Object.entries(staffKinds).map(([layer, label]) => ({ layer, label, picture: staffPictures[layer as StaffKind] })),
  { layer: 'yinhuan_items', label: '隐患', picture: dangerPictures.yinhuan_items },
  { layer: 'quexian_items', label: '缺陷', picture: dangerPictures.quexian_items },
  { layer: 'quyu_items', label: '特殊区域', picture: undefined },
  { layer: 'guiji_items', label: '路线', picture: undefined },
]
export interface StaffCounts {
  onlineNums: number
  offlineNums?: number | string
}
interface Surroundings {
  userPosition: Position
  users?: unknown[]
  userPositonNums?: StaffCounts
}

/** The switches of the layers. Dangers, areas and routes around the user are fetched when they are first opened. */
export function mapLayers(map: FieldMap, item: Surroundings) {
  const { lontitude: lng, latitude: lat } = item.userPosition
  async function draw<Row extends { id?: string }>(
    url: string,
    drawn: (row: Row, id: string) => Drawn | undefined,
    timeout?: number,
  ) {
    const answer = await http<Row[]>({ method: 'get', url, params: { lng, lat }, timeout })
    if (!ok(answer, '0')) return
    asList(answer.t).forEach((row, index) => {
      const one = drawn(row, String(row.id ?? index))
      if (one) map.layer(one.layer).put([one.item])
    })
  }
  const addMapDangermark = () => draw('/map/getMapDangermark', dangerMark)
  const addMapPlacemark = () => draw('/map/getMapPlacemark', placemark, 15_000)

  const userPositonNums = shallowRef(item.userPositonNums)
  async function initUser() {
    const params = { unitId: getUnitId() }
    const answer = await http<StaffCounts>({ method: 'get', url: '/map/getUserPositonNums', params })
    if (!ok(answer, '0')) return alert('位置看板', answer.flag ?? '')
    item.userPositonNums = userPositonNums.value = { ...answer.t, onlineNums: asList(item.users).length }
  }

  const off = reactive(new Set<string>())
  /** Hides the marks of a layer, or shows them again; the names of people stay. */
  function toggle(name: string) {
    const hidden = !off.has(name) && 'picture'
    if (hidden) off.add(name)
    else off.delete(name)
    const layer = map.layer(name)
    layer.put([...layer.items.values()].map(one => ({ ...one, hidden })))
  }

  const loading = shallowRef<Loading>()
  const opened = ref(false)
  function open() {
    opened.value = !opened.value
    loading.value ??= loadOnce(() => Promise.all([addMapDangermark(), addMapPlacemark()]))
    // the switches work without the count
    if (opened.value && !userPositonNums.value) void initUser()
  }
  return { switches, off, toggle, opened, open, loading, userPositonNums }
}

import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import type { Degrees } from '@/domain/towers/records'
import { type FieldMap, type MapItem, point } from '@/kit/map/map'
import { textOr, type MapWindow } from './windows'

export interface MapDanger {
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
/** What every map says of a hazard or defect, below its line and tower. */
export const dangerFacts = (danger: MapDanger) => [
  `所属班组:${textOr(danger.unitName, '')}`,
  `基础单元:${textOr(danger.checkObjTypeStr)}`,
  `风险描述:${textOr(danger.checkObjTypeDescStr)}`,
  `发现人:${textOr(danger.empName, '')}`,
  `发现时间:${textOr(danger.recordStartTimeStr, '')}`,
  `发现地点:${textOr(danger.recordPosition)}`,
  `发现天气:${textOr(danger.weather)}`,
  `备注:${textOr(danger.recordRemarks)}`,
]
export interface Placemark {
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
export interface Drawn {
  /** The map layer that it goes to. */
  layer: string
  item: MapItem
}

/** "longitude,latitude", joined by "-"; some have an altitude too. */
const readPoints = (text: unknown) =>
  String(text ?? '')
    .split('-')
    .map(pair => point(...(pair.split(',', 2) as [string, string])))
    .filter(at => at !== undefined)
const hex = (color: unknown) => `#${/^#?([0-9a-f]{6})$/i.exec(String(color))?.[1] ?? 'c22020'}`

const areaName = ({ polygonClass }: Placemark) => (String(polygonClass) === '1' ? '毛竹区' : '覆冰区')
const routeName = ({ polylineClass }: Placemark) => (String(polylineClass) === '1' ? '行车轨迹' : '徒步轨迹')

/** A special area, or a route that somebody has recorded; nothing for kinds that the map doesn't know. */
export function placemark(place: Placemark, id: string): Drawn | undefined {
  const points = readPoints(place.pointsArray)
  const isArea = String(place.type) === '1'
  const isRoute = String(place.type) === '2'
  if (!points.length || !(isArea || isRoute)) return
  const data: MapWindow = {
    title: isArea ? areaName(place) : routeName(place),
    lines: [`名称:${textOr(place.name, '')}`, `坐标:${textOr(place.pointNums, '')}个`],
  }
  const shared = { id, width: Number(place.lineStyleWidth) || 3, data }
  if (isRoute) return { layer: 'guiji_items', item: { ...shared, path: points, color: hex(place.lineStyleColor) } }
  const color = hex(place.polyStyleColor)
  return { layer: 'quyu_items', item: { ...shared, ring: points, color, fill: `${color}80` } }
}

/** What lies around a place: areas, routes, and open hazards and defects, which each map draws in its own way. */
export function surroundings(map: FieldMap, { lontitude: lng, latitude: lat }: Position) {
  async function draw<Row extends { id?: string }>(
    url: string,
    drawn: (row: Row, id: string) => Drawn | undefined,
    timeout?: number,
  ) {
    const answer = await http<Row[]>({ method: 'get', url, params: { lng, lat }, timeout })
    if (!ok(answer, '0')) return
    const drawings = asList(answer.t).flatMap((row, index) => drawn(row, String(row.id ?? index)) ?? [])
    for (const layer of new Set(drawings.map(drawing => drawing.layer))) {
      const onLayer = drawings.filter(drawing => drawing.layer === layer)
      map.layer(layer).put(onLayer.map(drawing => drawing.item))
    }
  }
  return {
    addMapDangermark: (mark: (danger: MapDanger, id: string) => Drawn | undefined) =>
      draw('/map/getMapDangermark', mark),
    addMapPlacemark: () => draw('/map/getMapPlacemark', placemark, 15_000),
  }
}

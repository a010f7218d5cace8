import { reactive, ref, shallowRef } from 'vue'
import { alert } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import { getUnitId } from '@/core/roles'
import { type StaffKind, staffKinds } from '@/domain/maps/staff'
import { dangerFacts, type Drawn, type MapDanger, surroundings } from '@/domain/maps/surroundings'
import { type Loading, loadOnce } from '@/kit/load'
import { type FieldMap, point } from '@/kit/map/map'
import { dangerPictures, staffPictures } from '@/domain/maps/pictures'
import { textOr, type MapWindow } from '@/domain/maps/windows'

/** The mark of an open hazard or defect, and the layer that it lies on. */
export function dangerMark(danger: MapDanger, id: string): Drawn | undefined {
  const at = point(danger.recordJdGps, danger.recordWdGps)
  if (!at) return
  const hazard = String(danger.dangerRecordType) === '1'
  const layer = hazard ? 'yinhuan_items' : 'quexian_items'
  const shown = (field: keyof MapDanger) => textOr(danger[field], '')
  const kind = hazard ? '隐患' : '缺陷'
  const data: MapWindow = {
    title: '风险信息',
    lines: [kind, `杆塔塔号:#${shown('towerNo')}`, `所属线路:${shown('lineName')}`, ...dangerFacts(danger)],
  }
  const name = `${kind} ${shown('checkObjTypeDescStr')}`
  return { layer, item: { id, at, name, picture: dangerPictures[layer], data } }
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

/** The menu of the layers. Dangers, areas and routes around the user are loaded when it is first opened. */
export function mapLayers(map: FieldMap, item: Surroundings) {
  const { addMapDangermark, addMapPlacemark } = surroundings(map, item.userPosition)

  const userPositonNums = shallowRef(item.userPositonNums)
  /** Counts the staff online and offline. */
  async function initUser() {
    const params = { unitId: getUnitId() }
    const answer = await http<StaffCounts | unknown[]>({ method: 'get', url: '/map/getUserPositonNums', params })
    if (!ok(answer, '0')) return alert('位置看板', refusalOr(answer))
    // a unit's offline staff may come as a list in place of their number
    const counts = Array.isArray(answer.t) ? { offlineNums: answer.t.length } : answer.t
    userPositonNums.value = { ...counts, onlineNums: asList(item.users).length }
    item.userPositonNums = userPositonNums.value
  }

  /** The layers that are switched off. */
  const off = reactive(new Set<string>())
  /** Switches a layer on or off. The names of people stay: only the pictures are hidden. */
  function toggle(name: string) {
    const wasOff = off.has(name)
    if (wasOff) off.delete(name)
    else off.add(name)
    const hidden = wasOff ? false : 'picture'
    const layer = map.layer(name)
    layer.put([...layer.items.values()].map(mark => ({ ...mark, hidden })))
  }

  const loading = shallowRef<Loading>()
  const opened = ref(false)
  function open() {
    opened.value = !opened.value
    loading.value ??= loadOnce(() => Promise.all([addMapDangermark(dangerMark), addMapPlacemark()]))
    // the switches work without the count
    if (opened.value && !userPositonNums.value) void initUser()
  }
  return { switches, off, toggle, opened, open, loading, userPositonNums }
}

import { onScopeDispose, shallowRef, watch } from 'vue'
import { dangerFacts, type Drawn, type MapDanger } from '@/domain/maps/surroundings'
import { dangerPictures } from '@/domain/maps/pictures'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import { type Degrees, type MapTower, nameOfTower } from '@/domain/towers/records'
import type { FieldMap, MapItem, MapLayer, Mark } from '@/kit/map/map'
import { blinkPictures } from './pictures'
import type { StaffMark } from './staff'

/** The data of a mark that opens the panel with actions. Marks with other data open a window. */
export interface BoardMark extends MapWindow {
  /** "0" a tower, "1" a hazard or defect, "3" the user, "4" other staff, "6" a hospital. */
  typeFlag: '0' | '1' | '3' | '4' | '6'
  id: string
  /** What the navigation calls the place. */
  name: string
  lines: string[]
  jdgps?: Degrees
  wdgps?: Degrees
  mobileNum?: string
  dangerRecordType?: string
  person?: StaffMark
}

export const towerMark = ({ id, towerName, towerNo, jdgps, wdgps }: MapTower, lineName: string): BoardMark => ({
  typeFlag: '0',
  id,
  name: towerName,
  title: towerName,
  lines: [`所属线路:${lineName}`, `杆塔号:${textOr(towerNo)}`],
  jdgps,
  wdgps,
})

export function dangerMark(map: FieldMap, danger: MapDanger, id: string): Drawn | undefined {
  const at = map.place(`danger ${id}`, danger.recordJdGps, danger.recordWdGps)
  if (!at) return
  const shown = (field: keyof MapDanger) => textOr(danger[field], '')
  const hazard = shown('dangerRecordType') === '1'
  const name = `${hazard ? '隐患' : '缺陷'} ${nameOfTower({ lineName: shown('lineName'), towerNo: shown('towerNo') })}`
  const data: BoardMark = {
    typeFlag: '1',
    id,
    name,
    dangerRecordType: shown('dangerRecordType'),
    title: '风险信息',
    lines: [name, ...dangerFacts(danger)],
  }
  const layer = hazard ? 'yinhuan_items' : 'quexian_items'
  return { layer, item: { id, at, name, picture: dangerPictures[layer], data } }
}

/** The panel at the foot of the map, and the mark that it is about. */
export function markPanel(map: FieldMap) {
  const thisMark = shallowRef<BoardMark>()
  function height(mark?: BoardMark) {
    if (!mark) return 0
    if (mark.lines.length > 5) return 350
    return mark.lines.length > 2 ? 260 : 190
  }
  watch(thisMark, mark => (map.covered = { top: 0, bottom: height(mark) }), { flush: 'sync' })

  /** Opens the panel of a mark, and returns true. If the item has no panel, or there is no item, the panel closes. */
  function open(item?: MapItem) {
    const data = item?.data as BoardMark | undefined
    thisMark.value = data?.typeFlag ? data : undefined
    if (thisMark.value) map.info = undefined
    return !!thisMark.value
  }

  /** For each mark that blinks, the function that ends it. */
  const blinks = new Map<string, () => void>()
  onScopeDispose(() => blinks.forEach(end => end()))
  /** Makes a mark easy to find for eight seconds. */
  function blink(layer: MapLayer, id: string) {
    const key = `${layer.id} ${id}`
    // if the mark is blinking already, it first gets its own picture back
    blinks.get(key)?.()
    const { picture, front } = layer.items.get(id) as Mark
    let tick = 0
    const timer = setInterval(() => {
      tick++
      if (tick < 16) layer.change(id, { picture: blinkPictures[tick % 2], front: true })
      else end()
    }, 500)
    function end() {
      clearInterval(timer)
      blinks.delete(key)
      layer.change(id, { picture, front })
    }
    blinks.set(key, end)
  }

  return { thisMark, open, close: () => void open(), blink }
}

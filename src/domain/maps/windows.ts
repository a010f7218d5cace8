import { type Place, travelSheet } from '@/domain/towers/navigation'
import { createMap, type FieldMap, type MapInfo, type MapItem, type MapOptions, type Point } from '@/kit/map/map'

/** What a map item says when it is tapped; the item carries it as its `data`. */
export interface MapWindow extends Omit<MapInfo, 'at'> {
  /** Fetches what is not known before the tap; the window opens without waiting for it. */
  load?: () => Promise<Partial<MapInfo>>
  /** The channel that can be patrolled from here. */
  channel?: string
}

/** The text of a value, and `otherwise` where there is none. */
export const textOr = (value: unknown, otherwise = '暂无数据') =>
  value === undefined || value === '' ? otherwise : String(value)

/** The link that leads the way to a point. */
export const daohangAction = (jdgps: Place['jdgps'], wdgps: Place['wdgps'], name: string) => ({
  text: '导航>>>',
  go: () => travelSheet({ wdgps, jdgps }, name),
})

/** Opens the window of what was tapped, if it has one. The window that was open before closes in any case. */
export async function showWindow(map: FieldMap, item: MapItem | undefined, at: Point) {
  map.info = undefined
  const window = item?.data as MapWindow | undefined
  if (!window) return
  const { load, ...info } = window
  const place = 'at' in item! ? item.at : at
  function show(loaded?: Partial<MapInfo>) {
    const shown: MapInfo = { ...info, ...loaded, at: place }
    map.info = shown
    return shown
  }
  if (!load) {
    show()
    return
  }
  const opened = show({ lines: ['加载中...'] })
  let loaded: Partial<MapInfo> = { lines: ['加载失败，请再点一次'] }
  try {
    loaded = await load()
  } finally {
    // another window may have been opened, or this one closed
    if (map.info === opened) show(loaded)
  }
}

/** A map on which a tap on an item opens its window, and a tap on the ground closes it. */
export function mapWithWindows(options: Omit<MapOptions, 'tapped'>) {
  const map: FieldMap = createMap({ ...options, tapped: (item, at) => showWindow(map, item, at) })
  return map
}

import gcoord from 'gcoord'
import { markRaw, shallowReactive } from 'vue'
import { pick } from '@/core/feedback'

/**
 * The map that controllers work on. They put marks, lines and areas on its layers, move it, open its window, and are
 * told of taps; MapView.vue draws it. It works without being drawn too, so that tests can read what lies on it:
 *
 *     const map = createMap({ tapped: item => item && open(item.id) })
 *     map.layer('towers').put([{ id: '1', at: point(lng, lat)!, picture: pictures.tower, label: '#001' }])
 */

/** Degrees of the GPS datum, longitude first: the map takes no other. `point` makes one of a record's coordinates. */
export type Point = readonly [longitude: number, latitude: number]

const datums = { gps: gcoord.WGS84, national: gcoord.GCJ02, baidu: gcoord.BD09 }

/** The place that a record's coordinates name, numbers or texts in `datum`; nothing when they name none. */
export function point(longitude: unknown, latitude: unknown, datum: keyof typeof datums = 'gps'): Point | undefined {
  const [lng, lat] = [Number(longitude), Number(latitude)]
  if (!isPlace(lng, lat)) return
  return datum === 'gps' ? [lng, lat] : gcoord.transform([lng, lat], datums[datum], gcoord.WGS84)
}

/** Whether the numbers name a place. A record without a position has no coordinates, empty texts or zeros. */
export const isPlace = (lng: number, lat: number) => !!lng && !!lat && Math.abs(lng) <= 180 && Math.abs(lat) <= 85

export interface Picture {
  url: string
  width: number
  height: number
  /** The foot of the picture is on the point, not its middle. */
  standing?: boolean
}
interface Drawn {
  id: string
  /** The full name; a window has it as its title. */
  name?: string
  /** A short text below the mark, or below the middle of a line. */
  label?: string
  labelColor?: string
  /** "picture" hides the picture alone, not its label. */
  hidden?: boolean | 'picture'
  /** Drawn above its neighbours, however crowded the place is. */
  front?: boolean
  /** What the screen wants to find again at a tap. */
  data?: unknown
}
export interface Mark extends Drawn {
  at: Point
  picture: Picture
  /** Degrees clockwise from how the picture lies. */
  turn?: number
}
export interface Line extends Drawn {
  path: readonly Point[]
  color: string
  width: number
  dash?: number[]
}
/** For a line of tens of thousands of points: one row of numbers is drawn much sooner than a pair for each point. */
interface LongLine extends Omit<Line, 'path'> {
  /** Longitude and latitude by turns. */
  row: number[]
}
export interface Area extends Drawn {
  ring: readonly Point[]
  color: string
  width: number
  fill: string
}
export type MapItem = Mark | Line | LongLine | Area

/** A line of text in a window; a "ruled" one has a rule above it. */
export type InfoLine = string | { text: string; tone: 'good' | 'bad' | 'bold' | 'ruled' }
/** The text, links and place of the one window that a map can have open. */
export interface MapInfo {
  at: Point
  title: string
  lines?: InfoLine[]
  links?: { text: string; go: () => unknown }[]
  /** What follows the links. */
  below?: InfoLine[]
}

/** A button of `LayerMenu.vue`. Without `on` it is no switch, but opens something. */
export interface Switch {
  label: string
  icon?: string
  on?: boolean
  tap: () => unknown
}

/** What draws a map. It is told of every change, and reports back through the map's `rested` and `touched`. */
export interface Renderer {
  put(layer: MapLayer, items: readonly MapItem[]): void
  clear(layer: MapLayer): void
  show(layer: MapLayer): void
  move(center: Point, zoom: number): void
}

export interface MapOptions {
  center?: Point
  zoom?: number
  /** Something was touched, or, without an item, the bare ground. */
  tapped?: (item: MapItem | undefined, at: Point, layer?: MapLayer) => unknown
  /** The map has come to rest after a move. */
  rested?: (move: { zoomed: boolean; byHand: boolean }) => unknown
}

export interface Touched {
  item: MapItem
  layer: MapLayer
}

export type MapLayer = ReturnType<typeof makeLayer>
function makeLayer(id: string, labelsFrom: number, renderer: () => Renderer | undefined) {
  const items = new Map<string, MapItem>()
  const layer = {
    id,
    /** Labels are drawn from this zoom on. */
    labelsFrom,
    items: items as ReadonlyMap<string, MapItem>,
    visible: true,
    /** False for a layer that is only looked at: taps reach the layer below. */
    tappable: true,
    /** Adds items; one of the same id is replaced. */
    put(added: readonly MapItem[]) {
      for (const item of added) items.set(item.id, item)
      renderer()?.put(layer, added)
    },
    change(id: string, part: Partial<Mark & Line & Area>) {
      const item = items.get(id)
      if (item) layer.put([{ ...item, ...part }])
    },
    clear() {
      items.clear()
      renderer()?.clear(layer)
    },
    show(visible: boolean) {
      if (layer.visible === visible) return
      layer.visible = visible
      renderer()?.show(layer)
    },
  }
  return layer
}

export type FieldMap = ReturnType<typeof createMap>
export function createMap(options: MapOptions = {}) {
  const layers = new Map<string, MapLayer>()
  /** The keys of records that name no place. */
  const placeless = new Set<string>()
  let renderer: Renderer | undefined
  const map = shallowReactive({
    /** Where the map rests. */
    center: options.center ?? ([117.05, 36.66] as Point),
    zoom: options.zoom ?? 14,
    info: undefined as MapInfo | undefined,
    /** Pixels that controls and panels cover at the top and the bottom. `center` is the middle of what they leave. */
    covered: { top: 0, bottom: 0 },
    /** While set, the map keeps the user in its middle; a move by hand ends it. */
    following: false,
    /** Width and height of the map on the screen. */
    size: [390, 700] as [number, number],
    /** How many records were left off the map because they name no place. */
    unplaced: 0,
    layers: markRaw(layers) as ReadonlyMap<string, MapLayer>,
  })
  return Object.assign(map, {
    /** The layer of that name; a new one lies above those that are there. */
    layer(id: string, labelsFrom = 0) {
      let layer = layers.get(id)
      if (!layer) {
        layer = makeLayer(id, labelsFrom, () => renderer)
        layers.set(id, layer)
        // drawn while it is still empty: layers lie above each other in the order in which they were first drawn
        renderer?.show(layer)
      }
      return layer
    },
    /** The `point` of a record. One that has none is counted, once for each key, and the user is told the count. */
    place(key: string, longitude: unknown, latitude: unknown) {
      const at = point(longitude, latitude)
      if (at) placeless.delete(key)
      else placeless.add(key)
      map.unplaced = placeless.size
      return at
    },
    /** Records whose keys begin like this are not shown any more. */
    forget(start: string) {
      for (const key of placeless) if (key.startsWith(start)) placeless.delete(key)
    },
    moveTo,
    /** Shows all the points, as large as they fit; `margin` is the pixels left free for the marks at the edges. */
    fit(points: readonly Point[], margin = 20) {
      if (!points.length) return
      const [width, height] = map.size
      const { top, bottom } = map.covered
      const { center, zoom } = frame(points, width - 2 * margin, Math.max(height - top - bottom - 2 * margin, 100))
      moveTo(center, zoom)
    },
    /** Does what a tap on the item does: for a screen where it has been chosen in another way. */
    tapped,
    /** The renderer reports that the map has come to rest. */
    rested,
    /**
     * The renderer reports the items under a finger; none on the bare ground. Where several marks lie on one spot (two
     * circuits on the same towers, a lineman at his tower) the user says which one is meant, and that one is `tapped`.
     */
    async touched(items: readonly Touched[], at: Point) {
      const nameOf = ({ item }: Touched) => item.name ?? item.label ?? ''
      const meant = items.length > 1 ? await pick('请选择', items, nameOf) : items[0]
      if (meant || !items.length) tapped(meant?.item, at, meant?.layer)
    },
    attach(next: Renderer | undefined) {
      renderer = next
      for (const layer of layers.values()) {
        next?.show(layer)
        next?.put(layer, [...layer.items.values()])
      }
    },
  })

  function tapped(item: MapItem | undefined, at: Point = map.center, layer?: MapLayer) {
    options.tapped?.(item, at, layer)
  }
  function moveTo(center: Point, zoom = map.zoom) {
    if (renderer) renderer.move(center, zoom)
    else rested(center, zoom, false)
  }
  function rested(center: Point, zoom: number, byHand = true) {
    const zoomed = Math.abs(zoom - map.zoom) > 0.001
    Object.assign(map, { center, zoom, following: map.following && !byHand })
    options.rested?.({ zoomed, byHand })
  }
}

/** At zoom 0 the world is one tile wide; each level doubles it. */
const tile = 256
/** The height of a latitude on the map (Mercator), where a degree of longitude is 1 wide; and back. */
const northOf = (latitude: number) => (Math.log(Math.tan(Math.PI / 4 + (latitude * Math.PI) / 360)) * 180) / Math.PI
const latitudeAt = (y: number) => (Math.atan(Math.exp((y * Math.PI) / 180)) * 360) / Math.PI - 90
/** Points that lie close together, or one alone, are not shown nearer than this. */
const closestZoom = 17
/** The middle and the zoom at which a map of this size shows all the points. */
export function frame(points: readonly Point[], width: number, height: number) {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const [lng, lat] of points) {
    const y = northOf(lat)
    west = Math.min(west, lng)
    east = Math.max(east, lng)
    south = Math.min(south, y)
    north = Math.max(north, y)
  }
  const degreesPerPixel = Math.max((east - west) / width, (north - south) / height)
  return {
    center: [(west + east) / 2, latitudeAt((south + north) / 2)] as Point,
    zoom: Math.min(closestZoom, Math.log2(360 / tile / degreesPerPixel)),
  }
}

import { watch } from 'vue'
import Feature from 'ol/Feature'
import OlMap from 'ol/Map'
import Overlay from 'ol/Overlay'
import View from 'ol/View'
import ScaleLine from 'ol/control/ScaleLine'
import LineString from 'ol/geom/LineString'
import PointGeometry from 'ol/geom/Point'
import Polygon from 'ol/geom/Polygon'
import { defaults } from 'ol/interaction/defaults'
import Graticule from 'ol/layer/Graticule'
import VectorLayer from 'ol/layer/Vector'
import { fromLonLat, getTransform, toLonLat } from 'ol/proj'
import VectorSource from 'ol/source/Vector'
import Fill from 'ol/style/Fill'
import Icon from 'ol/style/Icon'
import Stroke from 'ol/style/Stroke'
import Style from 'ol/style/Style'
import Text from 'ol/style/Text'
import { layBase } from './baseMap'
import type { Extent } from 'ol/extent'
import type { Pixel } from 'ol/pixel'
import type Projection from 'ol/proj/Projection'
import type { FieldMap, MapItem, MapLayer, Mark, Point, Touched } from './map'

export interface Places {
  ground: HTMLElement
  info: HTMLElement
  scale: HTMLElement
}
const project = (at: Point) => fromLonLat(at as [number, number])
const toMercator = getTransform('EPSG:4326', 'EPSG:3857')!
const degrees = (at: number[]) => toLonLat(at) as unknown as Point

/** Draws a map into its place on the page, over the map service where there is one. Answers how to end it. */
export function draw(
  map: FieldMap,
  { ground, info, scale }: Places,
  service: () => string,
  noBase: (missing: boolean) => void,
) {
  const padding = () => [map.covered.top, 0, map.covered.bottom, 0]
  const view = new View({
    padding: padding(),
    center: project(map.center),
    zoom: map.zoom,
    minZoom: 3,
    maxZoom: 20,
    enableRotation: false,
  })
  const overlay = new Overlay({ element: info, positioning: 'bottom-center', offset: [0, -18] })
  const chart = new OlMap({
    target: ground,
    view,
    overlays: [overlay],
    controls: [new ScaleLine({ target: scale })],
    interactions: defaults({ altShiftDragRotate: false, pinchRotate: false }),
  })
  // the plain ground: a quiet grid of degrees, which also shows through where the map service has nothing
  chart.addLayer(new Graticule({ strokeStyle: new Stroke({ color: '#c9d3dc', width: 1 }), zIndex: -2 }))

  const drawn = new Map<string, VectorLayer>()
  function layerFor(layer: MapLayer) {
    const known = drawn.get(layer.id)
    if (known) return known
    const style = (feature: { get(key: string): any }, resolution: number) =>
      styleOf(feature.get('item'), view.getZoomForResolution(resolution)! > layer.labelsFrom - 0.01)
    const added = new VectorLayer({
      source: new ThinnedSource(view),
      style,
      declutter: true,
      zIndex: drawn.size,
      updateWhileInteracting: true,
      updateWhileAnimating: true,
    })
    added.set('drawnFrom', layer)
    drawn.set(layer.id, added)
    chart.addLayer(added)
    return added
  }
  const source = (layer: MapLayer) => layerFor(layer).getSource()!

  /** The map is moving because the client has moved it, not the user's hand. */
  let isOwnMove = true
  let lastOrder = 0
  map.attach({
    put(layer, items) {
      const into = source(layer)
      const added: Feature[] = []
      for (const item of items) {
        const known = into.getFeatureById(item.id) as Feature | null
        const feature = known ?? new Feature()
        feature.set('item', item, true)
        feature.setGeometry(geometryOf(item))
        if (known) continue
        feature.setId(item.id)
        feature.set('order', ++lastOrder, true)
        added.push(feature)
      }
      into.addFeatures(added)
    },
    remove(layer, ids) {
      const from = source(layer)
      if (ids.length === from.getFeatures().length) return from.clear(true)
      for (const id of ids) {
        const feature = from.getFeatureById(id)
        if (feature) from.removeFeature(feature as Feature)
      }
    },
    show: layer => layerFor(layer).setVisible(layer.visible),
    move(center, zoom) {
      isOwnMove = true
      view.cancelAnimations()
      view.animate({ center: project(center), zoom, duration: 250 })
    },
  })

  const standing = () => [view.getCenter(), view.getZoom()].join()
  let stood = standing()
  chart.on('moveend', () => {
    // a panel that opens beside the map changes its size, which ends as a move does: no hand was in that
    const moved = stood !== standing()
    stood = standing()
    map.rested(degrees(view.getCenter()!), view.getZoom()!, moved && !isOwnMove)
    isOwnMove = false
  })
  /** What lies under a finger, the nearest first. */
  function under(pixel: Pixel, hitTolerance: number) {
    const found: Touched[] = []
    chart.forEachFeatureAtPixel(
      pixel,
      (feature, from) => {
        found.push({ item: feature.get('item'), layer: from.get('drawnFrom') })
      },
      { hitTolerance, layerFilter: from => from.get('drawnFrom')?.tappable },
    )
    return found
  }
  function tap(pixel: Pixel, coordinate: number[]) {
    const exact = under(pixel, 0).filter(({ item }) => 'at' in item)
    // a gloved finger is wide, and means the tower rather than the line that it hangs on
    const found = exact.length ? exact : under(pixel, 14).sort((a, b) => rank(a.item) - rank(b.item))
    const reach = cell * view.getResolution()!
    const alike = found.filter(({ item }) => apart(item, found[0].item) < reach)
    void map.touched(alike, degrees(coordinate))
  }
  chart.on('click', ({ pixel, coordinate }) => {
    // the browser's own click follows a touch, and would hit whatever has been opened by then
    ground.addEventListener('click', () => tap(pixel, coordinate), { once: true })
  })
  chart.on('change:size', () => {
    const [width, height] = chart.getSize() ?? []
    if (width && height) map.size = [width, height]
  })
  /** Moves the map as far as the open window sticks out of what controls and panels leave free. */
  function showWhole() {
    if (view.getAnimating()) return void chart.once('moveend', showWhole)
    if (!map.info) return
    const [window, place] = [info, ground].map(one => one.getBoundingClientRect())
    const { top, bottom } = map.covered
    const right = outside(window.left, window.right, place.left, place.right)
    const down = outside(window.top, window.bottom, place.top + top, place.bottom - bottom)
    if (!right && !down) return
    isOwnMove = true
    const [[x, y], pixel] = [view.getCenter()!, view.getResolution()!]
    view.animate({ center: [x + right * pixel, y - down * pixel], duration: 250 })
  }
  const stops = [
    layBase(chart, service, noBase),
    watch(
      () => map.info,
      window => {
        overlay.setPosition(window && project(window.at))
        showWhole()
      },
      { immediate: true, flush: 'post' },
    ),
    watch(
      () => map.covered,
      () => {
        // the map stays where it is, but its middle is another one
        view.padding = padding()
        map.center = degrees(view.getCenter()!)
      },
      // a move that follows at once already goes to the new middle
      { flush: 'sync' },
    ),
  ]
  return () => {
    for (const stop of stops) stop()
    map.attach(undefined)
    chart.setTarget()
    chart.dispose()
  }
}

/** How far one span sticks out of another that has a little space at its ends; where both ends do, the first counts. */
const outside = (from: number, to: number, start: number, end: number) =>
  Math.min(from - start - 10, Math.max(0, to - end + 10))

/** At one spot a mark is meant rather than a line, and a line rather than an area. */
function rank(item: MapItem) {
  if ('at' in item) return 0
  return 'ring' in item ? 2 : 1
}
/** Map units between two marks. A line or an area counts as near to nothing but itself. */
function apart(one: MapItem, other: MapItem) {
  if (one === other) return 0
  if (!('at' in one && 'at' in other)) return Infinity
  const [[x, y], [x2, y2]] = [project(one.at), project(other.at)]
  return Math.hypot(x - x2, y - y2)
}

/** Marks in view beyond this number are thinned where they cover each other. */
const crowd = 300
/** So many pixels apart they can be told from each other. */
const cell = 20
class ThinnedSource extends VectorSource {
  constructor(private view: View) {
    super()
  }
  /** Of marks that would lie on top of each other only the first is drawn: they could not be told apart, nor tapped. */
  override getFeaturesInExtent(extent: Extent, projection?: Projection) {
    const found = super.getFeaturesInExtent(extent, projection)
    if (found.length < crowd) return found
    const side = cell * this.view.getResolution()!
    const kept = new Map<string | number, Feature>()
    for (const feature of found) {
      const item = feature.get('item') as MapItem
      if (item.hidden === true) continue
      if (!('at' in item) || item.front) {
        kept.set(item.id, feature)
        continue
      }
      const [x, y] = (feature.getGeometry() as PointGeometry).getFlatCoordinates()
      const place = Math.floor(x / side) * 1e7 + Math.floor(y / side)
      const other = kept.get(place)
      if (!other || feature.get('order') < other.get('order')) kept.set(place, feature)
    }
    return [...kept.values()]
  }
}

function geometryOf(item: MapItem) {
  if ('at' in item) return new PointGeometry(project(item.at))
  if ('ring' in item) return new Polygon([item.ring.map(project)])
  return new LineString(toMercator('row' in item ? item.row : item.path.flat()), 'XY')
}

// marks by the thousand share their few styles
const pictures = new Map<string, Style>()
function pictureStyle({ picture, turn = 0, front }: Mark) {
  const { url, width, height, standing } = picture
  const key = `${url} ${width} ${height} ${turn} ${front}`
  if (!pictures.has(key)) {
    const rotation = (turn * Math.PI) / 180
    // a colour makes the library keep the drawn picture as pixels, three times as quick as drawing it anew each time
    const anchor = [0.5, standing ? 1 : 0.5]
    const image = new Icon({ src: url, width, height, rotation, anchor, color: '#fff', declutterMode: 'obstacle' })
    pictures.set(key, new Style({ image, zIndex: front ? 1 : 0 }))
  }
  return pictures.get(key)!
}

function styleOf(item: MapItem, labelled: boolean) {
  if (item.hidden === true) return
  const label = item.label && labelled ? [labelStyle(item)] : []
  return item.hidden ? label : ['at' in item ? pictureStyle(item) : shapeStyle(item), ...label]
}
function shapeStyle(item: Exclude<MapItem, Mark>) {
  return new Style({
    stroke: new Stroke({ color: item.color, width: item.width, lineDash: 'dash' in item ? item.dash : undefined }),
    fill: 'fill' in item ? new Fill({ color: item.fill }) : undefined,
  })
}
// every frame of a pan asks again; an item that changes is a new one
const labels = new WeakMap<MapItem, Style>()
function labelStyle(item: MapItem) {
  if (!labels.has(item)) labels.set(item, newLabelStyle(item))
  return labels.get(item)!
}
function newLabelStyle(item: MapItem) {
  return new Style({
    zIndex: item.front ? 1 : 0,
    geometry: 'path' in item ? new PointGeometry(project(item.path[item.path.length >> 1])) : undefined,
    text: new Text({
      text: item.label,
      font: '600 14px sans-serif',
      offsetY: 26,
      fill: new Fill({ color: item.labelColor ?? '#fff' }),
      // light letters on imagery and on the plain ground alike
      stroke: new Stroke({ color: '#14202b', width: 4 }),
      overflow: true,
      // placed first, it keeps its place, and the others give way
      declutterMode: item.front ? 'obstacle' : 'declutter',
    }),
  })
}

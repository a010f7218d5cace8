import { watch } from 'vue'
import Feature from 'ol/Feature'
import OlMap from 'ol/Map'
import Overlay from 'ol/Overlay'
import View from 'ol/View'
import ScaleLine from 'ol/control/ScaleLine'
import LineString from 'ol/geom/LineString'
import PointGeometry from 'ol/geom/Point'
import Polygon from 'ol/geom/Polygon'
import { simplifyLineString } from 'ol/geom/flat/simplify'
import { defaults } from 'ol/interaction/defaults'
import VectorLayer from 'ol/layer/Vector'
import { fromLonLat, getTransform, toLonLat } from 'ol/proj'
import VectorSource from 'ol/source/Vector'
import Fill from 'ol/style/Fill'
import Icon from 'ol/style/Icon'
import Stroke from 'ol/style/Stroke'
import Style from 'ol/style/Style'
import Text from 'ol/style/Text'
import { layBase } from './baseMap'
import { degreeGrid } from './grid'
import type { Extent } from 'ol/extent'
import type { Pixel } from 'ol/pixel'
import type Projection from 'ol/proj/Projection'
import type { FieldMap, MapItem, MapLayer, Mark, Point, Touched } from './map'

/** The elements of MapView.vue that the library draws into; `info` is the open window. */
interface Elements {
  ground: HTMLElement
  info: HTMLElement
  scale: HTMLElement
}
const project = (at: Point) => fromLonLat(at as [number, number])
/** Converts a flat row of numbers; `project` converts one point. */
const toMercator = getTransform('EPSG:4326', 'EPSG:3857')!
const degrees = (at: number[]) => toLonLat(at) as unknown as Point

/**
 * Draws a map into its elements on the page. Beneath it lies the map service whose address `service` returns, if any;
 * `tellMissing` is told whether its tiles could not be had. Returns a function that ends the map.
 */
export function draw(
  map: FieldMap,
  { ground, info, scale }: Elements,
  service: () => string,
  tellMissing: (isMissing: boolean) => void,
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
  // the plain ground also shows through where the map service has nothing
  const plainGround = degreeGrid()
  plainGround.setZIndex(-2)
  chart.addLayer(plainGround)

  const drawn = new Map<string, VectorLayer>()
  function layerFor(layer: MapLayer) {
    const known = drawn.get(layer.id)
    if (known) return known
    function style(feature: { get(key: string): any }, resolution: number) {
      // reckoned from the resolution, zoom 14 may come out as 13.9999
      const zoom = view.getZoomForResolution(resolution)! + 0.01
      return styleOf(feature.get('item'), zoom > layer.labelsFrom)
    }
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

  /** True while the client itself moves the map. True at first, because the first drawing ends in a `moveend` too. */
  let isOwnMove = true
  let lastOrder = 0
  /** `addFeatures` below redraws the layer once, so the changes before it need no event. */
  const silently = true
  const position = () => positionKey(view.getCenter()!, view.getZoom()!)
  let lastPosition = position()
  map.attach({
    put(layer, items) {
      const into = source(layer)
      const added: Feature[] = []
      for (const item of items) {
        const known = into.getFeatureById(item.id) as Feature | null
        const feature = known ?? new Feature()
        feature.set('item', item, silently)
        feature.setGeometry(geometryOf(item))
        if (known) continue
        feature.setId(item.id)
        feature.set('order', ++lastOrder, silently)
        added.push(feature)
      }
      into.addFeatures(added)
    },
    clear: layer => source(layer).clear(true),
    show: layer => layerFor(layer).setVisible(layer.visible),
    move(center, zoom) {
      view.cancelAnimations()
      // a move to where the map already is sends no `moveend`: the user's next drag would count as the client's
      if (positionKey(project(center), zoom) === position()) return
      isOwnMove = true
      view.animate({ center: project(center), zoom, duration: 250 })
    },
  })

  chart.on('moveend', () => {
    // also sent when only the map's size has changed, as by a panel that opens beside it: the user has not moved it
    const hasMoved = position() !== lastPosition
    const isByHand = hasMoved && !isOwnMove
    lastPosition = position()
    map.rested(degrees(view.getCenter()!), view.getZoom()!, isByHand)
    isOwnMove = false
  })
  /** The items under a finger, the nearest first. */
  function itemsUnder(pixel: Pixel, hitTolerance: number) {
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
    const marks = itemsUnder(pixel, 0).filter(({ item }) => 'at' in item)
    // where no mark is hit, what lies near counts too, as a gloved finger is wide: a tower before its line
    const found = marks.length ? marks : itemsUnder(pixel, 14).sort((a, b) => rank(a.item) - rank(b.item))
    const reach = minSpacing * view.getResolution()!
    const onOneSpot = found.filter(({ item }) => distance(item, found[0].item) < reach)
    void map.touched(onOneSpot, degrees(coordinate))
  }
  chart.on('click', ({ pixel, coordinate }) => {
    // the library reports a tap before the browser sends its own click, which would hit whatever the tap has opened. So
    // the tap counts only when that click has come
    ground.addEventListener('click', () => tap(pixel, coordinate), { once: true })
  })
  chart.on('change:size', () => {
    const [width, height] = chart.getSize() ?? []
    if (width && height) map.size = [width, height]
  })
  /** Moves the map until the whole open window lies in what controls and panels leave free. */
  function showWholeInfo() {
    if (view.getAnimating()) return void chart.once('moveend', showWholeInfo)
    if (!map.info) return
    const [infoBox, mapBox] = [info, ground].map(element => element.getBoundingClientRect())
    const { top, bottom } = map.covered
    const right = shiftInto(infoBox.left, infoBox.right, mapBox.left, mapBox.right)
    const down = shiftInto(infoBox.top, infoBox.bottom, mapBox.top + top, mapBox.bottom - bottom)
    if (!right && !down) return
    isOwnMove = true
    const [x, y] = view.getCenter()!
    const unitsPerPixel = view.getResolution()!
    view.animate({ center: [x + right * unitsPerPixel, y - down * unitsPerPixel], duration: 250 })
  }
  const stops = [
    layBase(chart, service, tellMissing),
    watch(
      () => map.info,
      opened => {
        overlay.setPosition(opened && project(opened.at))
        showWholeInfo()
      },
      { immediate: true, flush: 'post' },
    ),
    watch(
      () => map.covered,
      () => {
        // the map itself stays where it is, but `center` is the middle of its free part, and that is now another point
        view.padding = padding()
        map.center = degrees(view.getCenter()!)
        lastPosition = position()
      },
      // at once, so that a `moveTo` right after it aims at the new middle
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

/** Rounded: a zoom of 14 is also read as 13.999999. */
const positionKey = ([x, y]: number[], zoom: number) => [x, y, zoom].map(part => part.toFixed(3)).join()

/**
 * How many pixels the view must move so that a window from `from` to `to` lies between `start` and `end`, with 10
 * pixels free at both ends. Negative means left or up. A window that is too long is aligned to `start`.
 */
function shiftInto(from: number, to: number, start: number, end: number) {
  const spaceBefore = from - start - 10
  const overhang = to - end + 10
  if (spaceBefore < 0) return spaceBefore
  // as far as it hangs over the end, but never so far that its start is cut off
  return Math.min(spaceBefore, Math.max(0, overhang))
}

/** At one spot a mark is meant rather than a line, and a line rather than an area. */
function rank(item: MapItem) {
  if ('at' in item) return 0
  return 'ring' in item ? 2 : 1
}
/** Map units between two marks. A line or an area counts as near to nothing but itself. */
function distance(one: MapItem, other: MapItem) {
  if (one === other) return 0
  if (!('at' in one && 'at' in other)) return Infinity
  const [[x, y], [x2, y2]] = [project(one.at), project(other.at)]
  return Math.hypot(x - x2, y - y2)
}

/** With this many items in view or more, marks are thinned out where they cover each other. */
const crowd = 300
/** Marks that lie fewer pixels apart cannot be told from each other. */
const minSpacing = 20
class ThinnedSource extends VectorSource {
  constructor(private view: View) {
    super()
  }
  /** Of marks that would lie on top of each other only the first is drawn: they could not be told apart, nor tapped. */
  override getFeaturesInExtent(extent: Extent, projection?: Projection) {
    const found = super.getFeaturesInExtent(extent, projection)
    if (found.length < crowd) return found
    const side = minSpacing * this.view.getResolution()!
    /** Lines, areas and marks in front are all drawn. */
    const unthinned: Feature[] = []
    /** Of all other marks the first one in each cell of a grid, by the cell's number. */
    const firstInCell = new Map<number, Feature>()
    for (const feature of found) {
      const item = feature.get('item') as MapItem
      if (item.hidden === true) continue
      if (!('at' in item) || item.front) {
        unthinned.push(feature)
        continue
      }
      const [x, y] = (feature.getGeometry() as PointGeometry).getFlatCoordinates()
      const cellNumber = Math.floor(x / side) * 1e7 + Math.floor(y / side)
      const first = firstInCell.get(cellNumber)
      if (!first || feature.get('order') < first.get('order')) firstInCell.set(cellNumber, feature)
    }
    return [...unthinned, ...firstInCell.values()]
  }
}

/** Of points that lie less than half a pixel apart one is enough: only what is left is worth the library's closer look. */
class Line extends LineString {
  override getSimplifiedGeometryInternal(squaredTolerance: number) {
    const row = this.getFlatCoordinates()
    return new LineString(simplifyLineString(row, 0, row.length, 2, squaredTolerance, false), 'XY')
  }
}

function geometryOf(item: MapItem) {
  if ('at' in item) return new PointGeometry(project(item.at))
  if ('ring' in item) return new Polygon([item.ring.map(project)])
  // a long line has its longitudes and latitudes in one row already
  return new Line(toMercator('row' in item ? item.row : item.path.flat()), 'XY')
}

// marks by the thousand share their few styles
const pictures = new Map<string, Style>()
function pictureStyle({ picture, turn = 0, front }: Mark) {
  const { url, width, height, standing } = picture
  const key = `${url} ${width} ${height} ${turn} ${front}`
  if (!pictures.has(key)) {
    const rotation = (turn * Math.PI) / 180
    const anchor = [0.5, standing ? 1 : 0.5]
    // a colour makes the library keep the drawn picture as pixels, three times as quick as drawing it anew each time
    const image = new Icon({ src: url, width, height, rotation, anchor, color: '#fff', declutterMode: 'obstacle' })
    pictures.set(key, new Style({ image, zIndex: front ? 1 : 0 }))
  }
  return pictures.get(key)!
}

function styleOf(item: MapItem, labelled: boolean) {
  if (item.hidden === true) return
  const label = item.label && labelled ? [labelStyle(item)] : []
  if (item.hidden === 'picture') return label
  return ['at' in item ? pictureStyle(item) : shapeStyle(item), ...label]
}
function shapeStyle(item: Exclude<MapItem, Mark>) {
  return new Style({
    stroke: new Stroke({ color: item.color, width: item.width, lineDash: 'dash' in item ? item.dash : undefined }),
    fill: 'fill' in item ? new Fill({ color: item.fill }) : undefined,
  })
}
/** Each made once, though every frame needs them: a layer never changes an item, but puts a new one in its place. */
const labels = new WeakMap<MapItem, Style>()
function labelStyle(item: MapItem) {
  if (!labels.has(item)) labels.set(item, newLabelStyle(item))
  return labels.get(item)!
}
/** The page's own font, which the browser has loaded already. */
const labelFont = `600 14px ${getComputedStyle(document.documentElement).fontFamily}`
function newLabelStyle(item: MapItem) {
  return new Style({
    zIndex: item.front ? 1 : 0,
    // the label of a line stands below the middle one of its points, not halfway between two
    geometry: 'path' in item ? new PointGeometry(project(item.path[item.path.length >> 1])) : undefined,
    text: new Text({
      text: item.label,
      font: labelFont,
      offsetY: 26,
      fill: new Fill({ color: item.labelColor ?? '#fff' }),
      // the dark outline keeps light letters readable on imagery and on the plain ground
      stroke: new Stroke({ color: '#14202b', width: 4 }),
      overflow: true,
      // the label of a mark in front keeps its place, and the others give way
      declutterMode: item.front ? 'obstacle' : 'declutter',
    }),
  })
}

import { watch } from 'vue'
import type OlMap from 'ol/Map'
import TileLayer from 'ol/layer/Tile'
import TileArcGISRest from 'ol/source/TileArcGISRest'
import XYZ from 'ol/source/XYZ'
import TileGrid from 'ol/tilegrid/TileGrid'
import { endingAfter } from '@/core/http'

/** What a map service says of itself, as far as it matters here. */
interface ServiceDescription {
  singleFusedMapCache?: boolean
  spatialReference?: { wkid?: number; latestWkid?: number }
  tileInfo?: {
    rows: number
    cols: number
    origin: { x: number; y: number }
    lods: { level: number; resolution: number }[]
  }
}
const webMercator = new Set([3857, 102100, 102113, 900913])
/** Degrees; the national datum of 2000 lies within a hand's breadth of GPS. */
const degrees = new Set([4326, 4490])

/** The projection of a service's ready tiles; nothing when it has none that the map can place. */
export function tileProjection({ singleFusedMapCache, spatialReference, tileInfo }: ServiceDescription) {
  if (!singleFusedMapCache || !tileInfo?.lods?.length) return
  const codes = [spatialReference?.latestWkid, spatialReference?.wkid]
  if (codes.some(code => webMercator.has(code!))) return 'EPSG:3857'
  if (codes.some(code => degrees.has(code!))) return 'EPSG:4326'
}

async function describe(address: string): Promise<ServiceDescription> {
  // the map service is not the main server: it is sent no session
  const answer = await fetch(`${address}?f=json`, { signal: endingAfter(5000) })
  return answer.json()
}

/** The layer of a map service: its ready tiles where it has them, else pictures that it draws for us. */
async function baseLayer(address: string, tellMissing: (isMissing: boolean) => void) {
  const url = address.replace(/\/+$/, '')
  // a service that does not describe itself to other sites may still draw
  const description = await describe(url).catch((): ServiceDescription => ({}))
  const projection = tileProjection(description)
  const source = projection
    ? tiles(url, projection, description.tileInfo!)
    : new TileArcGISRest({ url, params: { transparent: false }, hidpi: false })
  let hasTiles = false
  source.on('tileloadend', () => {
    hasTiles = true
    tellMissing(false)
  })
  source.on('tileloaderror', () => {
    // a service that has given tiles lacks only those beyond its edge
    if (!hasTiles) tellMissing(true)
  })
  return new TileLayer({ source })
}

/**
 * Keeps the map service whose address `service` returns, if any, beneath all that a map draws. `tellMissing` is told
 * whether its tiles could not be had. Returns a function that ends this.
 */
export const layBase = (chart: OlMap, service: () => string, tellMissing?: (isMissing: boolean) => void) =>
  watch(
    service,
    async (address, _, onCleanup) => {
      let isCurrent = true
      let layer: TileLayer | undefined = undefined
      onCleanup(() => {
        isCurrent = false
        if (layer) chart.removeLayer(layer)
      })
      tellMissing?.(false)
      if (!address) return
      layer = await baseLayer(address, isMissing => {
        if (isCurrent) tellMissing?.(isMissing)
      })
      layer.setZIndex(-1)
      if (isCurrent) chart.addLayer(layer)
    },
    { immediate: true },
  )

function tiles(
  url: string,
  projection: string,
  { rows, cols, origin, lods }: NonNullable<ServiceDescription['tileInfo']>,
) {
  const tileGrid = new TileGrid({
    origin: [origin.x, origin.y],
    resolutions: lods.map(lod => lod.resolution),
    tileSize: [cols, rows],
  })
  return new XYZ({
    projection,
    tileGrid,
    // the service's levels need not begin at 0
    tileUrlFunction: ([z, x, y]) => `${url}/tile/${lods[z].level}/${y}/${x}`,
  })
}

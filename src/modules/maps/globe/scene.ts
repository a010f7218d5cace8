import type { Viewer } from 'cesium'
import type { GlobeSettings } from '@/core/installation'
import type { Library } from './library'

export type Source = '地形' | '影像' | '点云'
const under = (root: string, path: string) => `${root.replace(/\/$/, '')}/${path}`

/** Draws the globe into the element. `lacking` gets each source that is not configured or does not answer. */
export function showGlobe(C: Library, element: HTMLElement, settings: GlobeSettings, lacking: Set<Source>) {
  const { dataUrl, pointCloudUrl, overview, tower, label } = settings
  const viewer = new C.Viewer(element, {
    // the library's own imagery would come from its maker's servers
    baseLayer: false,
    infoBox: false,
    geocoder: false,
    homeButton: false,
    sceneModePicker: false,
    baseLayerPicker: false,
    navigationHelpButton: false,
    fullscreenButton: false,
    animation: false,
    timeline: false,
    selectionIndicator: false,
    creditContainer: document.createElement('div'),
    // draws only when something has changed, to spare the battery
    requestRenderMode: true,
  })
  viewer.scene.globe.baseColor = C.Color.fromCssColorString('#33566f')

  function add(source: Source, address: string | undefined, work: (address: string) => Promise<void>) {
    if (address) work(address).catch(() => lacking.add(source))
    else lacking.add(source)
  }
  add('地形', dataUrl, async root => {
    const terrain = await C.CesiumTerrainProvider.fromUrl(under(root, 'terrain/'))
    // asks for a tile first: the library takes a missing folder for an old kind of terrain, and then draws no globe
    await Promise.any([0, 1].map(half => terrain.requestTileGeometry(half, 0, 0)))
    if (!viewer.isDestroyed()) viewer.terrainProvider = terrain
  })
  add('影像', dataUrl, async root => {
    const imagery = new C.UrlTemplateImageryProvider({ url: under(root, 'img/{z}/{x}/{y}.jpg') })
    // a server may lack some levels. All imagery counts as lacking if the coarsest level fails and no tile has come
    let hasTiles = false
    imagery.errorEvent.addEventListener(({ level }) => {
      if (level === 0 && !hasTiles) lacking.add('影像')
    })
    const requestImage = imagery.requestImage.bind(imagery)
    imagery.requestImage = (...tile) =>
      requestImage(...tile)?.then(image => {
        hasTiles = true
        lacking.delete('影像')
        return image
      })
    viewer.imageryLayers.addImageryProvider(imagery)
  })
  if (overview) {
    const [heading, pitch] = [348.4202942851978, -89.74026687972041].map(C.Math.toRadians)
    const destination = C.Cartesian3.fromDegrees(...overview, 5_785_000)
    viewer.camera.flyTo({ destination, orientation: { heading, pitch, roll: 0 } })
  }
  add('点云', pointCloudUrl, root => addPointCloud(C, viewer, root))
  if (tower) {
    // the flight to the overview may still be running
    viewer.camera.cancelFlight()
    viewer.camera.setView({ destination: C.Cartesian3.fromDegrees(...tower, 5000) })
    if (label) addLabel(C, viewer, tower, label)
  }
  return viewer
}

async function addPointCloud(C: Library, viewer: Viewer, root: string) {
  // without the classes of low, medium and high vegetation, and class 23
  const url = under(root, 'pnts/tileset.json?exclude=3&exclude=4&exclude=5&exclude=23')
  const points = await C.Cesium3DTileset.fromUrl(url, {
    maximumScreenSpaceError: 64,
    pointCloudShading: {
      attenuation: true,
      maximumAttenuation: 0,
      baseResolution: 0,
      geometricErrorScale: 1,
      eyeDomeLighting: true,
    },
  })
  if (viewer.isDestroyed()) return points.destroy()
  points.style = new C.Cesium3DTileStyle({ pointSize: 3 })
  viewer.scene.primitives.add(points)
  viewer.scene.requestRender()
}

const addLabel = (C: Library, viewer: Viewer, [longitude, latitude]: number[], text: string) =>
  viewer.entities.add({
    name: 'poles',
    position: C.Cartesian3.fromDegrees(longitude, latitude),
    label: {
      text,
      font: '16px sans-serif',
      fillColor: C.Color.YELLOW,
      outlineColor: C.Color.BLACK,
      outlineWidth: 5,
      style: C.LabelStyle.FILL_AND_OUTLINE,
      horizontalOrigin: C.HorizontalOrigin.CENTER,
      verticalOrigin: C.VerticalOrigin.TOP,
      pixelOffset: new C.Cartesian2(0, 8),
      // the label stands at height 0: the terrain would hide it
      disableDepthTestDistance: Infinity,
    },
  })

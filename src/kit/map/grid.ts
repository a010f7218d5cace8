import Layer from 'ol/layer/Layer'
import { fromLonLat, toLonLat } from 'ol/proj'

/** Degrees between two lines of the grid. */
const spacings = [0.0002, 0.0005, 0.001, 0.002, 0.005, 0.01, 0.02, 0.05, 0.1, 0.2, 0.5, 1, 2, 5, 10, 30]
/** Map units in a degree of longitude, everywhere the same; a degree of latitude has more towards the poles. */
const unitsPerDegree = fromLonLat([1, 0])[0]

/** The multiples of `spacing` from `from` to `to`. */
function linesBetween(from: number, to: number, spacing: number) {
  const first = Math.ceil(from / spacing)
  const last = Math.floor(to / spacing)
  return Array.from({ length: last - first + 1 }, (_, index) => (first + index) * spacing)
}

/** The plain ground of a map: a quiet grid of degrees, its lines 100 pixels apart or more. */
export function degreeGrid() {
  const canvas = document.createElement('canvas')
  canvas.style.position = 'absolute'
  const pen = canvas.getContext('2d')!
  return new Layer({
    render({ extent, size: [width, height], pixelRatio, viewState: { resolution } }) {
      // a new size also wipes what was drawn before
      canvas.width = width * pixelRatio
      canvas.height = height * pixelRatio
      Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` })
      pen.scale(pixelRatio, pixelRatio)
      pen.strokeStyle = '#c9d3dc'

      const [left, bottom, right, top] = extent!
      const spacing = spacings.find(degrees => (degrees * unitsPerDegree) / resolution >= 100) ?? 30
      for (const longitude of linesBetween(left / unitsPerDegree, right / unitsPerDegree, spacing)) {
        const x = (longitude * unitsPerDegree - left) / resolution
        pen.moveTo(x, 0)
        pen.lineTo(x, height)
      }
      const [south, north] = [bottom, top].map(y => toLonLat([0, y])[1])
      for (const latitude of linesBetween(south, north, spacing)) {
        const y = (top - fromLonLat([0, latitude])[1]) / resolution
        pen.moveTo(0, y)
        pen.lineTo(width, y)
      }
      pen.stroke()
      // the library draws the next layers on this canvas too
      pen.resetTransform()
      return canvas
    },
  })
}

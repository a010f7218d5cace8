import Feature from 'ol/Feature'
import OlMap from 'ol/Map'
import View from 'ol/View'
import LineString from 'ol/geom/LineString'
import Point from 'ol/geom/Point'
import VectorLayer from 'ol/layer/Vector'
import { fromLonLat } from 'ol/proj'
import VectorSource from 'ol/source/Vector'
import Icon from 'ol/style/Icon'
import Stroke from 'ol/style/Stroke'
import Style from 'ol/style/Style'
import Text from 'ol/style/Text'
import { pictures } from '@/kit/map/pictures'

type Place = [longitude: number, latitude: number]

/** A map with lines, and a picture and a text at each of the points. */
export function bareMap(center: Place, zoom: number, lines: Place[][], points: Place[] = []) {
  const stroke = new Style({ stroke: new Stroke({ color: '#08bd3c', width: 4 }) })
  const image = new Icon({ src: pictures.tower.url })
  const features = [
    ...lines.map(line => {
      const feature = new Feature(new LineString(line.map(at => fromLonLat(at))))
      feature.setStyle(stroke)
      return feature
    }),
    ...points.map((at, index) => {
      const feature = new Feature(new Point(fromLonLat(at)))
      feature.setStyle(new Style({ image, text: new Text({ text: `#${index}`, offsetY: 20 }) }))
      return feature
    }),
  ]
  return new OlMap({
    target: 'picture',
    view: new View({ center: fromLonLat(center), zoom }),
    layers: [new VectorLayer({ source: new VectorSource({ features }) })],
  })
}

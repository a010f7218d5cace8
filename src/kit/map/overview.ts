import { watchEffect } from 'vue'
import OlMap from 'ol/Map'
import View from 'ol/View'
import { fromLonLat } from 'ol/proj'
import { layBase } from './baseMap'
import type { FieldMap } from './map'

/** Draws the ground of a map once more, `shrunk` times smaller, and keeps up with it. Returns what ends the drawing. */
export function drawOverview(map: FieldMap, target: HTMLElement, service: () => string, shrunk: () => number) {
  const view = new View()
  const chart = new OlMap({ target, view, controls: [], interactions: [] })
  const stops = [
    layBase(chart, service),
    watchEffect(() => {
      view.setCenter(fromLonLat([...map.center]))
      view.setZoom(map.zoom - Math.log2(shrunk()))
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    chart.setTarget()
    chart.dispose()
  }
}

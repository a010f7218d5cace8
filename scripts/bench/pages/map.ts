import '@/style.css'
import { createApp, h } from 'vue'
import { createMap, type Point } from '@/kit/map/map'
import MapView from '@/kit/map/MapView.vue'
import { pictures } from '@/kit/map/pictures'

// twenty lines of 500 towers beside each other, all of them in view
const map = createMap({ center: [117.05, 36.66], zoom: 10 })
const wires = map.layer('lines')
const towers = map.layer('towers')
for (let line = 0; line < 20; line++) {
  const path = Array.from({ length: 500 }, (_, at): Point => [
    116.8 + line * 0.025 + Math.sin(at / 30) * 0.008,
    36.2 + at * 0.0018,
  ])
  wires.put([{ id: `${line}`, path, color: '#fa0000', width: 3 }])
  towers.put(path.map((at, index) => ({ id: `${line}-${index}`, at, picture: pictures.tower, label: `#${index + 1}` })))
}
createApp({ render: () => h('div', { class: 'frame', style: 'display: flex' }, h(MapView, { map })) }).mount('#app')

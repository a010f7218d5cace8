import { reactive, ref, watchSyncEffect } from 'vue'
import type { FieldMap } from '@/kit/map/map'
import { type Kind, mapLineDetail, modes, type Selection } from './mapLineDetail'
import { panelFigures } from './panelFigures'

/** How much of the map the search field above it covers. */
const search = 68
const collapsed = 70
/** The heights of the panel over a map: its head alone, half, and nearly the whole screen. */
function panelSheet(map: FieldMap) {
  // on a small phone, or one held sideways, some of the map stays in sight too
  const half = Math.min(360, Math.round(innerHeight / 2))
  const full = Math.round(innerHeight * 0.88)
  const height = ref(half)
  // the map keeps its subject in the part that the panel leaves free. A panel at full height counts as half open: it
  // leaves next to nothing free
  watchSyncEffect(() => void (map.covered = { top: search, bottom: Math.min(height.value, half) }))
  const to = (next: number) => void (height.value = next)
  return {
    height,
    anchors: [collapsed, half, full],
    changeHight: () => to(height.value === half ? collapsed : half),
    changeHightUp: () => to(height.value < half ? half : full),
    changeHightDown: () => to(height.value > half ? half : collapsed),
    collapse: () => to(collapsed),
  }
}

/** A map, and over its lower part a panel with the figures of one line, tower or station. */
export function mapPanel(type: Kind, selection: Selection | undefined, load: () => Promise<unknown>) {
  const item = reactive<Selection>({ type, ...selection })
  const subjectId = () => item[modes[type].ids] ?? ''
  const figures = panelFigures(subjectId, load)
  const detail = mapLineDetail(item, figures.reload)
  return { subjectId, figures, detail, sheet: panelSheet(detail.map) }
}
export type MapPanel = ReturnType<typeof mapPanel>

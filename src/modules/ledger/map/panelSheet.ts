import { ref, watchSyncEffect } from 'vue'
import type { FieldMap } from '@/kit/map/map'

/** How much of the map the search field above it covers. */
const search = 68
const collapsed = 70
/** The heights of the panel over a map: its head alone, half, and nearly the whole screen. */
export function panelSheet(map: FieldMap) {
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
export type PanelSheet = ReturnType<typeof panelSheet>

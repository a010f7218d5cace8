import { onScopeDispose } from 'vue'
import type { Position } from '@/core/position'
import { type FieldMap, point } from '@/kit/map/map'
import { pictures } from '@/kit/map/pictures'

const followPause = 7000

/** Shows the user on a map that follows him. When he has moved the map himself, it stays there for seven seconds. */
export function followMe(map: FieldMap) {
  const layer = map.layer('renyuan')
  layer.tappable = false
  let timeoutForMoveMap: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timeoutForMoveMap))
  map.following = true

  function pause() {
    map.following = false
    clearTimeout(timeoutForMoveMap)
    timeoutForMoveMap = setTimeout(() => (map.following = true), followPause)
  }
  return {
    pause,
    /** For the map's `rested`: a zoom or a move by hand pauses the following, a move of the map's own does not. */
    rested({ zoomed, byHand }: { zoomed: boolean; byHand: boolean }) {
      if (zoomed || byHand) pause()
    },
    resume() {
      map.info = undefined
      map.following = true
    },
    /** `direction` is in degrees from north. */
    show({ lontitude, latitude }: Pick<Position, 'lontitude' | 'latitude'>, direction?: string | number) {
      const at = point(lontitude, latitude)
      if (!at) return
      layer.put([{ id: 'me', at, picture: pictures.me, turn: Number(direction) || 0, front: true }])
      // while a window is open the map does not move
      if (map.following && !map.info) map.moveTo(at)
    },
  }
}

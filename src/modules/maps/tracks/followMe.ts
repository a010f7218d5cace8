import { onScopeDispose } from 'vue'
import type { Position } from '@/core/position'
import { type FieldMap, point } from '@/kit/map/map'
import { pictures } from '@/kit/map/pictures'

const followPause = 7000

/** The user on a map that follows him. While he looks around it stays where he moves it; later it comes back. */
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
    /** For the map's `rested`, which is also called when the map has followed the user: that is no reason to pause. */
    rested({ zoomed, byHand }: { zoomed: boolean; byHand: boolean }) {
      if (zoomed || byHand) pause()
    },
    resume() {
      map.info = undefined
      map.following = true
    },
    /** `direction` in degrees from north; without one he faces north. */
    show({ lontitude, latitude }: Pick<Position, 'lontitude' | 'latitude'>, direction?: string | number) {
      const at = point(lontitude, latitude)
      if (!at) return
      layer.put([{ id: 'me', at, picture: pictures.me, turn: Number(direction) || 0, front: true }])
      // a window that is being read is not pulled away
      if (map.following && !map.info) map.moveTo(at)
    },
  }
}

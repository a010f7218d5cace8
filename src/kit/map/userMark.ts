import { onScopeDispose } from 'vue'
import { useShown } from '@/core/screens'
import { phone } from '@/plugins/phone'
import { type FieldMap, type Point, point } from './map'
import { pictures } from './pictures'

/**
 * The user on a map, drawn anew with each fix of the phone. `follow` brings the map there and keeps it with the user
 * until it is moved by hand.
 */
export function userMark(map: FieldMap) {
  const layer = map.layer('me')
  // a tap there means what the user stands at
  layer.tappable = false
  const shown = useShown()
  let last: Point | undefined
  /** `heading` in degrees from north. */
  function show(at: Point, heading?: number | null) {
    last = at
    layer.put([{ id: 'me', at, picture: pictures.me, turn: heading ?? 0, front: true }])
    if (map.following) map.moveTo(at)
  }
  const stop = phone.watchFix(fix => {
    const at = shown.value && point(fix.longitude, fix.latitude)
    if (at) show(at, fix.heading)
  })
  onScopeDispose(stop)
  return {
    show,
    follow() {
      map.following = true
      if (last) map.moveTo(last)
    },
  }
}

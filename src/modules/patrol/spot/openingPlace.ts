import { getNowFormatDate } from '@/core/dates'
import { busy } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { reactive } from 'vue'

/** Where and when a screen was opened: its photos carry the address. */
export function openingPlace() {
  const place = reactive({ position: undefined as Position | undefined, time: getNowFormatDate() })
  const located = getPosition().then(at => (place.position = at))
  return Object.assign(place, {
    located,
    /** The first photo waits for the address; where there is no fix, photos go without. */
    async addr() {
      if (!place.position) await busy('正在定位...', 20_000, () => located.catch(() => {}))
      return place.position?.addr ?? ''
    },
  })
}

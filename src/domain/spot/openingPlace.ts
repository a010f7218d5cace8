import { getNowFormatDate } from '@/core/dates'
import { busy } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { reactive } from 'vue'

/** Where and when a screen was opened. Its photos carry the address. */
export function openingPlace() {
  const place = reactive({ position: undefined as Position | undefined, time: getNowFormatDate() })
  let fix: Promise<Position> | undefined
  /** One fix serves the whole screen; where it could not be had, the next call takes another. */
  function locate() {
    fix ??= getPosition().then(at => (place.position = at))
    fix.catch(() => (fix = undefined))
    return fix
  }
  void locate()
  return Object.assign(place, {
    locate,
    /** The first photo waits for the address; where there is no fix, photos go without. */
    async addr() {
      const running = fix
      if (!place.position && running) await busy('正在定位...', 20_000, () => running.catch(() => {}))
      return place.position?.addr ?? ''
    },
  })
}

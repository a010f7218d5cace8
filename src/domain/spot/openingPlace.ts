import { getNowFormatDate } from '@/core/dates'
import { busy } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { reactive } from 'vue'

/** Where and when a screen was opened. Its photos carry the address. */
export function openingPlace() {
  const place = reactive({ position: undefined as Position | undefined, time: getNowFormatDate() })
  let fix: Promise<Position> | undefined
  /** One fix serves the whole screen. If it fails, the next call asks for another. */
  function locate() {
    fix ??= getPosition().then(at => (place.position = at))
    fix.catch(() => (fix = undefined))
    return fix
  }
  void locate()
  return Object.assign(place, {
    locate,
    /** The first photo waits for the address. If the phone finds no position, photos carry none. */
    async addr() {
      const running = fix
      if (!place.position && running) await busy('正在定位...', () => running.catch(() => {}))
      return place.position?.addr ?? ''
    },
  })
}

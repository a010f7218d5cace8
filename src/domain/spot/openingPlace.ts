import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { busy } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { isNear } from '@/domain/report/reportPlace'
import { reactive } from 'vue'

/** Where and when a screen was opened. Its photos carry the address of where the user is. */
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
      const [found, now] = [place.position, context.lastPosition]
      if (found && now && !isNear(found, now)) {
        // he has walked on since: his photo does not show the place where the screen was opened
        place.position = fix = undefined
        void locate()
      }
      const running = fix
      // he may also stop waiting for it
      if (!place.position && running) await busy('正在定位...', () => running).catch(() => {})
      return place.position?.addr ?? ''
    },
  })
}

import { vibrate } from '@/core/helpers'
import { http, type Answer, ok, type Params } from '@/core/http'
import { getPosition, type Position } from '@/core/position'
import { useShown } from '@/core/screens'
import { onScopeDispose } from 'vue'

const firstAfter = 1000
const pause = 5000

/** Asks the server whether a position lies within the check-in distance; `flag` says why not. */
export const askDistance = (at: Position, object: Params): Promise<Answer> =>
  http({
    method: 'get',
    url: '/xunshi/checkDistanceFromTower',
    params: { ...object, lontitude: at.lontitude, latitude: at.latitude },
  })

export interface RangePoll {
  object: () => Params
  /** Every position taken on the way. */
  at?: (position: Position) => void
  inside: () => unknown
  outside?: () => unknown
}
/**
 * Asks again and again whether the phone has come into range, until it has. It rests while another screen lies above
 * and ends with its own: nobody is checked in at a tower that is no longer shown.
 */
export function pollRange({ object, at, inside, outside }: RangePoll) {
  const shown = useShown()
  let stopped = false
  let timer = setTimeout(tick, firstAfter)

  async function tick() {
    if (shown.value) await step().catch(() => {})
    if (!stopped) timer = setTimeout(tick, pause)
  }
  async function step() {
    const position = await getPosition(true)
    if (stopped) return
    at?.(position)
    const answer = await askDistance(position, object())
    // the user may have left, or covered the page, while the server was thinking
    if (stopped || !shown.value) return
    if (!ok(answer, '0')) return outside?.()
    stop()
    vibrate(1000).catch(() => {})
    return inside()
  }
  function stop() {
    stopped = true
    clearTimeout(timer)
  }
  onScopeDispose(stop)
  return stop
}

import { shallowReactive } from 'vue'
import { context } from '@/core/context'
import { busy, notice, pick } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { metresBetween } from '@/core/distance'
import { asList } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { asTower, storedTowersNear } from '@/domain/local/towers'
import { orOnPhone } from '@/core/orOnPhone'
import type { Tower } from './records'

/** The towers within two kilometres of a position, or those that `which` asks for instead. */
export async function towersNear(
  { lontitude, latitude }: Position,
  which: Params = { dist: 2000 },
  cloud = false,
): Promise<Tower[]> {
  const answer = await http<Tower[]>({
    method: 'get',
    server: cloud ? 'cloud' : 'main',
    url: `${cloud ? '/defect/app' : '/sys'}/chooseTowerByDistance`,
    // the servers take the GPS position under these names
    params: { longitudeBaidu: lontitude, latitudeBaidu: latitude, ...which },
  })
  return ok(answer, '0') ? asList(answer.t) : []
}
/** The same for a form. Without signal it offers the downloaded towers at which the user may be standing, else `others`. */
export const towersAround = (at: Position, ask = () => towersNear(at), others: Tower[] = []) =>
  orOnPhone(ask, async () => {
    const stored = await storedTowersNear(at)
    return stored.length ? stored.map(asTower) : others
  })
/** The towers of lines that are still to be accepted, however far they are. */
export const newTowersNear = (at: Position) => towersNear(at, { lineStatus: '3' })

/** Where the user is; without signal the phone's own fix, which has no address. */
export const placeNow = () => orOnPhone<Position>(getPosition, async () => context.lastPosition)

interface NearChoice {
  title?: string
  label?(tower: Tower): string
  ask?(at: Position): Promise<Tower[]>
  /** Says that there are none. */
  none?(): unknown
}
/** The choice among the towers near the phone. A form that calls `look` as it opens has them ready for the tap. */
export function nearTowers({
  title = '附近杆塔',
  label = tower => tower.towerName,
  ask = at => towersAround(at),
  none = () => notice('附近没有杆塔！'),
}: NearChoice = {}) {
  let found: Tower[] = []
  let locatedAt = 0
  let last: Promise<void> | undefined
  /** The towers found still count as near: after a minute the user may stand at the next one. */
  const areNear = () => found.length > 0 && Date.now() - locatedAt <= 60_000
  const near = shallowReactive({
    /** Where the phone was at the last search. */
    at: undefined as Position | undefined,
    /** Searches anew. What an earlier search still finds no longer counts. */
    look() {
      locatedAt = 0
      const search: Promise<void> = placeNow().then(async at => {
        if (search !== last) return
        near.at = at
        const time = Date.now()
        const towers = await ask(at)
        if (search !== last) return
        found = towers
        locatedAt = time
      })
      last = search
      return search
    },
    /** The towers of the last search. If it found none, or the user may have walked on since, a new search runs. */
    async towers() {
      if (!areNear()) await last?.catch(() => {})
      if (!areNear())
        await near.look().catch(failure => {
          // without a position or signal those of the last search are better than none, from where he is now
          if (!found.length) throw failure
          const metres = ({ wdgps, jdgps }: Tower) =>
            near.at && wdgps && jdgps ? metresBetween(near.at.latitude, near.at.lontitude, wdgps, jdgps) : Infinity
          found = [...found].sort((one, other) => metres(one) - metres(other) || 0)
        })
      // offered once only: before his next report the user may have walked on
      locatedAt = 0
      return found
    },
    async choose() {
      const towers = await busy('正在查找附近杆塔...', near.towers)
      return towers.length ? pick(title, towers, label) : void none()
    },
  })
  return near
}

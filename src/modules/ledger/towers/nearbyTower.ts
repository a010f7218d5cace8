import { getPosition } from '@/core/position'
import { whenOutdated } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'
import { nearbyTowers } from '@/domain/towers/nearby'

/** The towers around the user, plain or with what is open at them. */
export function nearbyTowerCtrl(problems = false) {
  const list = pagedList(async () => nearbyTowers(await getPosition({ rough: true }), { problems }))
  // he comes back from a visit or a report: he may stand at another tower by now, and more may be open at this one
  whenOutdated(() => list.renew())
  return { list }
}

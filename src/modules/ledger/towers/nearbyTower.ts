import { getPosition } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { pagedList } from '@/kit/list'
import { nearbyTowers } from '@/domain/towers/nearby'

/** The towers around the user, plain or with their open problems. */
export function nearbyTowerCtrl(problems = false) {
  const list = pagedList(async () => nearbyTowers(await getPosition({ approximate: true }), { problems }))
  // after a visit or a report the user may stand at another tower, or a tower may have new problems
  whenOutdated(() => list.renew())
  return { list }
}

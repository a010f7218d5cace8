import { getPosition } from '@/core/position'
import { pagedList } from '@/kit/list/pagedList'
import { nearbyTowers } from '@/domain/towers/nearby'

/** The towers around the user, plain or with what is open at them. */
export function nearbyTowerCtrl(problems = false) {
  return {
    list: pagedList(async () => nearbyTowers(await getPosition(), { problems })),
  }
}

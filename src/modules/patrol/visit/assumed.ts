import { showToastTop } from '@/core/feedback'
import { type Params, RequestFailed, tellFailure } from '@/core/http'
import type { Position } from '@/core/position'
import { context } from '@/core/context'
import { nearbyTowers } from '@/domain/towers/nearby'
import type { CheckInTarget } from '@/domain/visit/target'
import { type Brought, serverPage, whileFull } from '@/kit/list'

/** One page of the towers around a position. */
export async function dailyTowers(near: Position, pageNo: number, query: Params): Promise<Brought<CheckInTarget>> {
  const params = { opuserid: context.user.id, longitudeBaidu: near.lontitude, latitudeBaidu: near.latitude, ...query }
  try {
    const url = '/xunshi/chooseTowerForRiChang'
    const paging = whileFull(6, { names: ['currentPage', 'pageNum'] })
    return await serverPage(pageNo, { method: 'get', url, params, timeout: 60_000, success: '0', paging, quiet: true })
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) throw failure
    if (failure.status !== 404) {
      tellFailure(failure.status)
      throw failure
    }
  }
  // 404: an older server does not know this request. With the towers nearby the user can patrol all the same
  const nearby = await nearbyTowers(near)
  // these rows never name the dangers, so the page of the tower has to ask for them
  for (const tower of nearby.rows ?? []) tower.notQueryDanger = false
  showToastTop('服务器不支持排序和筛选，已列出附近的杆塔')
  return nearby
}

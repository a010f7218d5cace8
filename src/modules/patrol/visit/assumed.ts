import { showToastTop } from '@/core/feedback'
import { http, ok, type Params, RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import { context } from '@/core/context'
import { nearbyTowers } from '@/domain/towers/nearby'
import type { CheckInTarget } from '@/domain/visit/target'

interface DailyQuery extends Params {
  currentPage: number
  pageNum: number
}
/** One page of the towers around a position; nothing when the server refuses. */
export async function dailyTowers(near: Position, query: DailyQuery) {
  const params = { opuserid: context.user.id, longitudeBaidu: near.lontitude, latitudeBaidu: near.latitude, ...query }
  try {
    const url = '/xunshi/chooseTowerForRiChang'
    const answer = await http<CheckInTarget[]>({ method: 'get', url, params, timeout: 60_000 })
    if (!ok(answer, '0')) return
    const rows = asList(answer.t)
    return { rows, more: rows.length >= query.pageNum }
  } catch (failure) {
    if (!(failure instanceof RequestFailed && failure.status === 404)) throw failure
  }
  // a server that does not know the request still names the towers nearby, and the patrol can go on
  const rows: CheckInTarget[] | undefined = await nearbyTowers(near)
  showToastTop('服务器不支持排序和筛选，已列出附近的杆塔')
  return rows && { rows, more: false }
}

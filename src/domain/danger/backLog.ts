import { context } from '@/core/context'
import { http } from '@/core/http'

/**
 * Keeps the server's to-do list up with a report or a review step. A risk has the `type` 1 and the `dangerType` 3. In
 * the O&M edition the `type` is 2, and the `dangerType` 1 for a hidden danger or 2 for a defect.
 */
export function updateBackLog(type: number, towerId: string, dangerType: number) {
  const params = { userId: context.user.id, type, towerId, dangerType }
  // only a count: when it fails, the work goes on
  return http({ method: 'post', url: '/backLog/updateBackLog', params }).then(
    () => {},
    failure => console.warn(failure),
  )
}

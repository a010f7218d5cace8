import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { storedRoles } from '@/core/helpers'
import type { Params } from '@/core/http'

/** What a project hands to the records and daily reports of its scene. */
export interface SceneRef {
  /** The scene's own id; the servers call it `scanId`. */
  id: string
  /** The project's. */
  dutyId: string
  /** Decides which checklist the scene is supervised by. */
  jobType?: string
  controlMeasures?: string
}

const roles = { gcgl: '工程管理', xcgl: '现场监督', xcsb: '每日上报' }
export const hasRole = (role: keyof typeof roles) => storedRoles().some(({ enname }) => enname === role)

/**
 * The condition that narrows a list to what the user may see: everything of the company, what his work team has, or his
 * own, which the list knows under the member `own`. Without any of the roles he is told so, and nothing may be asked.
 */
export function projectScope(own: string): Params | undefined {
  if (hasRole('gcgl')) return {}
  if (hasRole('xcgl')) return { deptId: context.user.deptId }
  if (hasRole('xcsb')) return { [own]: context.user.id }
  void alert('温馨提示', '请联系管理员分配相应角色!')
}

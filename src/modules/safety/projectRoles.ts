import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import type { Params } from '@/core/http'
import { storedRoles } from '@/core/roles'

/** A scene of a project, as its supervision records and daily reports need it. */
export interface SceneRef {
  /** The scene's own id; the servers call it `scanId`. */
  id: string
  /** The project's id. */
  dutyId: string
  /** Decides which checklist the scene is supervised by. */
  jobType?: string
  controlMeasures?: string
}

/** The roles that the servers know, and what they allow. */
const roles = { gcgl: '工程管理', xcgl: '现场监督', xcsb: '每日上报' }
export const hasRole = (role: keyof typeof roles) => storedRoles().some(({ enname }) => enname === role)

/**
 * The condition that limits a list to what the user may see: everything, what belongs to his department, or his own
 * (`ownerParam` is the list's parameter for the owner). Nothing if he has none of the roles, which he has been told.
 */
export function projectScope(ownerParam: string): Params | undefined {
  if (hasRole('gcgl')) return {}
  if (hasRole('xcgl')) return { deptId: context.user.deptId }
  if (hasRole('xcsb')) return { [ownerParam]: context.user.id }
  void alert('温馨提示', '请联系管理员分配相应角色!')
}

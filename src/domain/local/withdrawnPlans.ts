import { qavdb } from '@/core/database'
import type { Actions, RowLook } from '@/kit/list'
import type { dayTasks } from './plans'
import type { supervisionPlans } from './supervision'

// What has become of a plan since it was downloaded: without signal nobody would know, and walk its towers for nothing.

interface KeptPlan {
  id: string
  name?: string
  /** "2": it is finished. */
  status?: string
  /** "1": the server's list of work has it no more. */
  withdrawn?: string
}
/**
 * Notes which of the plans that `mine` finds are not among those `offered`: they were withdrawn, or a colleague has finished
 * them. None is deleted unasked. Returns whether that is news.
 */
export async function noteOffered(
  plans: typeof dayTasks | typeof supervisionPlans,
  mine: { user_id: string; plan_type?: readonly string[] },
  offered: readonly string[],
) {
  const known = await plans.all(mine)
  const withdrawn = known.flatMap(({ id }) => (offered.includes(id) ? [] : [id]))
  if (known.every(plan => !!plan.withdrawn === withdrawn.includes(plan.id))) return false
  await qavdb.transaction([
    plans.update(mine, { withdrawn: '' }),
    plans.update({ ...mine, id: withdrawn }, { withdrawn: '1' }),
  ])
  return true
}

const isLeftOver = ({ withdrawn, status }: KeptPlan) => !!withdrawn && status !== '2'
/** How a list shows a plan on the phone. */
export const planOnPhone = (plan: KeptPlan, look: RowLook): RowLook =>
  isLeftOver(plan) ? { ...look, right: '线上已无此待办', tone: 'warn' } : look
/** The buttons of such a row: what is no longer to be done can go. */
export const leftOverActions = (plan: KeptPlan, remove: (id: string) => Promise<unknown>): Actions => [
  isLeftOver(plan) && {
    label: '删除',
    look: 'danger',
    confirm: ['删除计划', `确认从手机中删除“${plan.name ?? ''}”吗？已做的巡视记录会保留。`],
    run: () => remove(plan.id).then(() => true),
    after: 'reload',
  },
]

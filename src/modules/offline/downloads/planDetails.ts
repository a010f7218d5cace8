import { context } from '@/core/context'
import { planTowers } from '@/domain/local/plans'
import { supervisionTowers } from '@/domain/local/supervision'
import { listScreen } from '@/kit/list'

const alongTheLine = { order: 'order_num, rowid' }
/** How the towers of a plan are read from the phone. */
const towersOf = {
  patrol: (day_task_id: string) => planTowers.all({ day_task_id, user_id: context.user.id }, alongTheLine),
  supervision: (plan_day_id: string) => supervisionTowers.all({ plan_day_id, user_id: context.user.id }, alongTheLine),
}
export interface PlanDetailsParams {
  kind: keyof typeof towersOf
  item: { id: string; name?: string }
}

export const planDetailsCtrl = ({ kind, item }: PlanDetailsParams) =>
  listScreen<{ tower_name?: string }>({
    title: '计划杆塔',
    pages: () => towersOf[kind](item.id),
    row: tower => ({ title: tower.tower_name }),
  })

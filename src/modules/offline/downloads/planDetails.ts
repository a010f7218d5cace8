import { context } from '@/core/context'
import { planTowers } from '@/domain/local/plans'
import { supervisionTowers } from '@/domain/local/supervision'
import { listScreen } from '@/kit/list/listScreen'

interface Params {
  /** A plan on the phone. */
  item: { id: string; name?: string }
}
interface TowerOfPlan {
  tower_name?: string
  tower_no?: string
  line_name?: string
}
const inOrder = { order: 'order_num, rowid' }

const towersOf = ({ item }: Params, pages: () => Promise<TowerOfPlan[]>) =>
  listScreen<TowerOfPlan>({
    title: item.name || '计划杆塔',
    pages,
    row: tower => ({ title: tower.tower_name, right: tower.tower_no, lines: [tower.line_name] }),
  })

export const xunshiPlanOfflineDetailCtrl = (params: Params) =>
  towersOf(params, () => planTowers.all({ day_task_id: params.item.id, user_id: context.user.id }, inOrder))

export const jsjdTowersOfflineDetailCtrl = (params: Params) =>
  towersOf(params, () => supervisionTowers.all({ plan_day_id: params.item.id, user_id: context.user.id }, inOrder))

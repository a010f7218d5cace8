/*
 * Shows the downloaded day plans of kind '1' whose status is not '2', and leads from a plan to its
 * towers. Loading goes through asRow, which renames the stored columns to the names that the row,
 * its actions and the tower list read. The number of visits waiting for upload runs beside this in
 * a ref, and decides how the button below the list looks and where it leads.
 */
import { ref } from 'vue'
import { showToastTop } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import { clearDayPlans, downloadedPlans } from '@/domain/local/planDownloads'
import type { DayTask } from '@/domain/local/plans'
import { visits } from '@/domain/local/visits'
import { waitingVisits } from '@/domain/local/visitUploads'
import { leftOverActions, planOnPhone } from '@/domain/local/withdrawnPlans'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'

const asRow = (plan: DayTask) => ({
  id: plan.id,
  planName: plan.name,
  type: plan.type,
  planType: plan.plan_type,
  optime: plan.optime,
  planTowerNums: plan.plan_tower_num,
  cTowerNums: plan.c_tower_num,
  officeName: plan.office_name,
  withdrawn: plan.withdrawn,
})
/**
 * Only the id is certain; whoever takes such a row must cope without the rest, as the row below
 * does with `?? 0`.
 */
export type PlanRow = Pick<DayTask, 'id'> & Partial<ReturnType<typeof asRow>>
const kinds: Record<string, string> = { 1: '正常本体巡视', 4: '特殊本体巡视', 5: '正常通道巡视', 6: '特殊通道巡视' }

/** The downloaded plans for patrols on foot that are not finished yet. */
export function rgDayTaskOfflineCtrl() {
  /** How many finished visits wait for their upload. */
  const xunShiNums = ref(0)
  return listScreen<PlanRow>({
    title: '人工巡视',
    async pages() {
      // Not awaited, so that the plans need not wait for the count. The button follows the ref
      // once the number is there.
      void visits.count(waitingVisits()).then(count => (xunShiNums.value = count))
      return (await downloadedPlans('1')).filter(plan => plan.status !== '2').map(asRow)
    },
    empty: '手机上没有未完成的巡视计划',
    row: plan =>
      planOnPhone(plan, {
        title: plan.planName,
        right: `已巡${plan.cTowerNums ?? 0}/${plan.planTowerNums ?? 0}基`,
        lines: [
          plan.optime && `计划日期：${spokenTime(plan.optime.slice(0, 10))}`,
          [kinds[plan.planType ?? ''], plan.officeName].filter(Boolean).join(' · '),
        ],
      }),
    // The row has renamed the plan's name to planName, so it is handed back here as `name`.
    actions: plan => leftOverActions({ ...plan, name: plan.planName }, id => clearDayPlans('1', [id])),
    open: item => goto('rgDayTaskTowers_offline', { item }),
    buttons: () => [
      {
        label: xunShiNums.value ? `巡视记录(${xunShiNums.value}条待上传)` : '巡视记录',
        look: xunShiNums.value ? 'main' : undefined,
        run: () => (xunShiNums.value ? goto('rgMyXunshiRecord_offline') : showToastTop('暂无巡视记录')),
      },
    ],
    back: () => returnTo('offlineIndex'),
  })
}

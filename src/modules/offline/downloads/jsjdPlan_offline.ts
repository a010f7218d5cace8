import { context } from '@/core/context'
import { goto } from '@/core/screens'
import {
  clearSupervisionPlans,
  removeSupervisionPlan,
  type SentSupervisionPlan,
  type SupervisionPlan,
  supervisionPlans,
} from '@/domain/local/supervision'
import { leftOverActions, noteOffered, planOnPhone } from '@/domain/local/withdrawnPlans'
import { spokenTime } from '@/kit/dates/format'
import { serverPage, whileFull } from '@/kit/list'
import { clearingPlans, downloadingPlan, downloadScreen } from './downloadScreen'
import { downloadSupervisionPlan } from './requests'

const myPlans = () => supervisionPlans.all({ user_id: context.user.id })
const kindOf = (type: unknown) => (String(type) === '1' ? '常规检测' : '复测')

/** The day plans of technical supervision. */
export const jsjdPlanOfflineCtrl = () =>
  downloadScreen<SupervisionPlan, SentSupervisionPlan & { name?: string; workDateStr?: string }>({
    title: '技术监督计划下载',
    local: myPlans,
    lookOfLocal: plan =>
      planOnPhone(plan, {
        title: plan.name,
        right: `${plan.yxs_tower_number ?? 0}/${plan.tower_number ?? 0}基`,
        lines: [kindOf(plan.work_type), plan.dept_name, spokenTime(plan.work_date), '仅供查看，检测需联网'],
      }),
    actionsOfLocal: plan => leftOverActions(plan, removeSupervisionPlan),
    noteOffered: ids => noteOffered(supervisionPlans, { user_id: context.user.id }, ids),
    open: item => goto('jsjdTowers_offlineDetail', { item }),
    clear: { ...clearingPlans, run: clearSupervisionPlans },
    offers: pageNo =>
      serverPage(pageNo, {
        method: 'get',
        url: '/offLineJsjdDay/jsjdDayPlanList',
        params: { userId: context.user.id },
        success: '1',
        paging: whileFull(10, { names: ['pageNo'] }),
      }),
    lookOfOffer: plan => ({
      title: plan.name,
      lines: [kindOf(plan.planType), `杆塔 ${plan.towerNumbers ?? '-'} 基`, spokenTime(plan.workDateStr)],
    }),
    idOf: plan => plan.id,
    idsOnPhone: async () => (await myPlans()).map(plan => plan.id),
    asksAgain: true,
    download: plan => downloadingPlan(run => downloadSupervisionPlan(plan, run)),
  })

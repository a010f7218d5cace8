import { context } from '@/core/context'
import { toast } from '@/core/feedback'
import { goto } from '@/core/screens'
import { supervisionPlans } from '@/domain/local/supervision'
import { planOnPhone } from '@/domain/local/withdrawnPlans'
import { spokenTime } from '@/kit/dates/format'
import { changeRows, listScreen, type RowLook } from '@/kit/list'
import { type DayPlan, isRegular, plansPage } from './requests'

/** Regular detections have another colour than repeated ones. */
const colored = (plan: DayPlan) => ({ ...plan, orderColor: isRegular(plan) ? '#276569' : '#E99A15' })
type Row = ReturnType<typeof colored>

const row = ({ name, projectName, companyName, workDateStr, towerNumbers, yxsTowerNums }: DayPlan): RowLook => ({
  title: name,
  right: `${yxsTowerNums ?? 0}/${towerNumbers ?? 0}基`,
  tone: Number(yxsTowerNums) >= Number(towerNumbers) ? 'good' : 'warn',
  lines: [
    projectName && `检测项目：${projectName}`,
    workDateStr && `工作日期：${spokenTime(workDateStr)}`,
    companyName,
  ],
})

/** The user's day plans of technical supervision. */
export function jsjdDayPlanListCtrl() {
  context.onclickType ??= '1'
  return listScreen<Row>({
    title: '技术监督',
    empty: '暂无监督计划',
    tabs: {
      items: [
        { code: '1', label: '待检测' },
        { code: '2', label: '已完成' },
      ],
      kept: 'onclickType',
    },
    async pages({ pageNo, tab }) {
      return changeRows(await plansPage(pageNo, tab), rows => rows.map(colored))
    },
    key: plan => plan.id,
    row,
    open(item, tab) {
      context.towerPatrolType = tab === '2' ? '2' : '1'
      goto('jsjdDayTowerPatrol', { item })
    },
  })
}

async function loadDayTask() {
  const plans = await supervisionPlans.all({ user_id: context.user.id })
  return plans.map(plan => ({
    withdrawn: plan.withdrawn,
    ...colored({
      id: plan.id,
      name: plan.name,
      companyName: plan.dept_name,
      workDateStr: plan.work_date,
      towerNumbers: plan.tower_number,
      yxsTowerNums: plan.yxs_tower_number,
      planType: plan.work_type,
      detectionType: plan.detection_type,
      planTypeName: plan.work_name,
      projectName: plan.project_name,
    }),
  }))
}
/** The plans on the phone. They can only be read: for a detection the server checks that the user is at the tower. */
export const jsjdDayPlanListOfflineCtrl = () =>
  listScreen<Awaited<ReturnType<typeof loadDayTask>>[number]>({
    title: '技术监督(离线)',
    empty: '暂无已下载的监督计划',
    pages: () =>
      loadDayTask().catch((failure: Error) => {
        toast(failure.message)
        return { refused: '读取失败' }
      }),
    row(plan) {
      const look = row(plan)
      return planOnPhone(plan, { ...look, lines: [...look.lines!, '仅供查看，检测需联网'] })
    },
  })

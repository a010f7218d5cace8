import type { Answer } from '@/core/http'
import { goto, gotoDetail, type StateTaking } from '@/core/screens'
import { levelWord } from '@/domain/alarms/orderLevel'
import { nameOfTower } from '@/domain/towers/records'
import { textOf } from '@/kit/form'
import type { RowLook } from '@/kit/list'
import type { AssumedToDoMembers } from '../assumed'
import { awaitsPublishing, monthPlans, planChanges, type PlanReview } from './planReviews'
import {
  type AlarmOrder,
  cityToDos,
  type CityToDos,
  type ProvinceToDo,
  provinceToDos,
  type ProvinceToDos,
} from './requests'

export type Waiting = AlarmOrder & ProvinceToDo
export interface Category {
  label: string
  /** The name of its list in the server's answer. The alarms come by a request of their own. */
  list: keyof CityToDos | keyof ProvinceToDos | 'alarmLists'
  open(row: Waiting): void
  /** Which rows have a screen on the phone, when not all. */
  opens?(row: Waiting): boolean
  look?(row: Waiting): RowLook
  /** What its to-dos without a screen on the phone are called. They come in a list whose name nobody knows. */
  others?: string
  batch?: PlanReview
}
export interface Hub {
  load(): Promise<Answer<CityToDos | ProvinceToDos>>
  /** Their order is fixed: the context remembers the chosen one by its place. */
  categories: Category[]
}

export const titleOf = (row: AssumedToDoMembers) => row.title || row.taskName || row.planName || row.lineName

const opening = (state: StateTaking<{ item: Waiting }>) => (item: Waiting) => goto(state, { item })
const awaitsRepair = (task: Waiting) => String(task.taskStatus) === '3'
function goJjbPlanLogSignature(log: Waiting) {
  const { clientWidth, clientHeight } = document.documentElement
  const isTablet = clientWidth >= 500 && clientHeight >= 800
  gotoDetail(isTablet ? 'jjbPlanLogIpdSignature' : 'jjbPlanLogSignature', log)
}
const inBatches = (batch: PlanReview) => ({
  batch,
  list: batch.list,
  look: (row: Waiting) => ({ right: awaitsPublishing(batch, row) ? '待发布' : '待审核' }),
})

const city: Category[] = [
  {
    label: '告警巡视',
    list: 'alarmLists',
    open: opening('shenheAlarmOrder'),
    look: ({ orderLevel, ...at }) => ({
      title: nameOfTower(at) || '告警工单',
      right: levelWord(orderLevel),
      tone: String(orderLevel) === '3' ? 'bad' : undefined,
    }),
  },
  { label: '线路验收', list: 'wjList', open: wjItem => goto('wjsh', { wjItem }) },
  {
    label: '隐患缺陷',
    list: 'workTaskList',
    others: '隐患或缺陷审核',
    open: task => opening(awaitsRepair(task) ? 'wkRepairDefectList' : 'wkEvaluation')(task),
    // a row without a status is no work task, but one of the `others`
    opens: task => textOf(task.taskStatus) !== '',
    look: task => (awaitsRepair(task) ? { right: '待消缺', tone: 'warn' } : { right: '待状态评价' }),
  },
  { label: '计划审核', ...inBatches(monthPlans), open: opening('mouthPlanReviewList') },
  { label: '计划变更', ...inBatches(planChanges), open: opening('changeMouthPlanReviewList') },
  { label: '交接班日志', list: 'jjbPlanLogList', open: goJjbPlanLogSignature },
  { label: '空域申请', list: 'uavPlanList', open: opening('uavPlanReviewList') },
  {
    label: '工作任务单',
    list: 'uavPlanWorkTicketList',
    open: opening('uavPlanWorkTicketReviewList'),
    look: order => ({ right: order.status === '03' ? '待许可' : '待审核' }),
  },
]
const province: Category[] = [
  { label: '年计划审核', list: 'yearPlanList', open: opening('newYearDetail') },
  { label: '月计划审核', list: 'monthPlanList', open: opening('newMonthDetail') },
  { label: '周计划审核', list: 'weekPlanList', open: opening('newWeekDetail') },
  { label: '工作任务单审核', list: 'workTaskList', open: opening('newWorkTaskDetail') },
  { label: '空域审批', list: 'dayPlanList', open: opening('newDayDetail') },
  { label: '月计划变更审核', list: 'monthPlanChangeList', open: opening('newMonthPlanChangeDetail') },
  { label: '工作任务单变更审核', list: 'workTaskChangeList', open: opening('newWorkTaskChangeDetail') },
  { label: '年计划变更审核', list: 'yearPlanChangeList', open: opening('newYearPlanChangeDetail') },
]

export const hubs = {
  city: { load: cityToDos, categories: city },
  province: { load: provinceToDos, categories: province },
} satisfies Record<string, Hub>

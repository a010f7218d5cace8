import { http } from '@/core/http'
import { planPassed, planReturned } from '../assumed'
import type { ToDo } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The month plans that are ticked for one decision, in the order of ticking. */
    checkPlan?: ToDo[]
    /** The changes of month plans that are ticked for one decision. */
    checkChangePlan?: ToDo[]
  }
}

/** The two kinds of papers of which a city decides several at once. */
export interface PlanReview {
  list: 'monthPlanList' | 'changeRecordList'
  ticked: 'checkPlan' | 'checkChangePlan'
  /** What is said while nothing is ticked. */
  none: string
  /** The status of a plan that has been reviewed, and waits to be published. */
  reviewedStatus: string
  url: string
  body(rows: ToDo[], decision: string): object
}
export const monthPlans: PlanReview = {
  list: 'monthPlanList',
  ticked: 'checkPlan',
  none: '请选择审核计划',
  reviewedStatus: '8',
  url: '/mouthPlanReview/plMouthReview',
  body: (whTaskMonths, reviewFlag) => ({ whTaskMonths, reviewFlag }),
}
export const planChanges: PlanReview = {
  list: 'changeRecordList',
  ticked: 'checkChangePlan',
  none: '请选择变更计划',
  reviewedStatus: '3',
  url: '/mouthPlanReview/plChangeMouthReview',
  body: (whChangeList, reviewResults) => ({ whChangeList, reviewResults }),
}

export const awaitsPublishing = ({ reviewedStatus }: PlanReview, row?: Pick<ToDo, 'status'>) =>
  String(row?.status) === reviewedStatus
export const decisionsOn = (review: PlanReview, row?: Pick<ToDo, 'status'>) =>
  awaitsPublishing(review, row)
    ? [{ value: planPassed, label: '发布' }]
    : [
        { value: planPassed, label: '通过' },
        { value: planReturned, label: '退回' },
      ]

export const decidePlans = (review: PlanReview, rows: ToDo[], decision: string, { quiet = false } = {}) =>
  http({ method: 'post', url: review.url, json: review.body(rows, decision), quiet })

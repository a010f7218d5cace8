import { componentText } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import { type Answer, http, jxHttp, ok, type Params } from '@/core/http'
import { airspaceRefusals, orderPassed, orderReturned } from '../assumed'
import { decidePlans, decisionsOn, monthPlans, planChanges, type PlanReview } from '../hub/planReviews'
import type { ToDo } from '../hub/requests'
import type { Paper } from './paper'

export interface Decision {
  /** The row of the to-do list. */
  entry: Paper
  detail: Paper
  choice: string
  auditOpinion: string
  permitMode: string
  /** The reviewer's id. */
  user: string
}
export interface Audit {
  title: string
  /** The to-do list from which the paper was opened. */
  list: 'dshwjlistDangerRecord' | 'backLog'
  /** Loads the paper's detail. Without it the row of the to-do list is shown. */
  loadData?(entry: Paper): Promise<Paper | undefined>
  /** An airspace: its texts stand among the facts, and it can be decided on even when its detail cannot be loaded. */
  airspace?: boolean
  /** An order, which has steps of its own. */
  order?: boolean
  choices(detail: Paper): readonly DictItem[]
  /** Whether a choice returns the paper, and so needs an opinion. Without `returns` no opinion is asked for at all. */
  returns?(choice: string): boolean
  /** Whether the order waits for its permit, not for a review. A permit takes a mode, and no opinion. */
  permits?(detail: Paper): boolean
  send(decision: Decision): Promise<Answer>
}

/** The codes of a decision on the province's papers, which lie on the cloud, and on a city's airspace. */
const passed = '1'
const returned = '2'
const passOrReturn = (passing = passed, returning = returned) => [
  { value: passing, label: '通过' },
  { value: returning, label: '退回' },
]
/** The paper in an answer, when it has the status of `success`. */
const paperIn = (answer: Answer<Paper>, success: string) => (ok(answer, success) && answer.t) || undefined

const cityPost = (name: string, params: Params) => http({ method: 'post', url: `/mouthPlanReview/${name}`, params })
/** The server decides plans in batches only: this is a batch of one. */
const cityPlan = (title: string, review: PlanReview): Audit => ({
  title,
  list: 'dshwjlistDangerRecord',
  choices: entry => decisionsOn(review, entry),
  send: ({ entry, choice }) => decidePlans(review, [entry as ToDo], choice),
})

const cloudUrl = '/plantask/app/backLogNew'
/** What the cloud calls the requests for one kind of paper. */
interface CloudNames {
  /** The request for the detail, and its parameter for the id. */
  detail: string
  id: string
  /** The request that sends the decision. */
  decide: string
}
/** `params` makes what is sent with a decision: each kind has its own names for it. */
const cloud = (title: string, names: CloudNames, params: (decision: Decision) => Params): Audit => ({
  title,
  list: 'backLog',
  async loadData({ planId }) {
    const url = `${cloudUrl}/${names.detail}`
    return paperIn(await jxHttp<Paper>({ method: 'get', url, params: { [names.id]: planId } }), '0')
  },
  choices: () => passOrReturn(),
  returns: choice => choice === returned,
  send: decision =>
    jxHttp({
      method: 'post',
      url: `${cloudUrl}/${names.decide}`,
      // the cloud decodes an opinion twice
      params: params({ ...decision, auditOpinion: componentText(decision.auditOpinion) }),
    }),
})
const awaitsPermit = (order: Paper) => order.status === '03'

export const audits = {
  cityAirspace: {
    title: '空域申请审核',
    list: 'dshwjlistDangerRecord',
    airspace: true,
    async loadData({ id: dayTaskId }) {
      const url = '/mouthPlanReview/findAppUavPlanReviewDetail'
      return paperIn(await http<Paper>({ method: 'get', url, params: { dayTaskId } }), '1')
    },
    choices: () => passOrReturn(),
    returns: choice => choice !== passed,
    send: ({ entry: { id, status }, choice, auditOpinion }) =>
      cityPost('tjUavPlanReview', { id, reviewFlag: choice, auditOpinion, status }),
  },
  cityOrder: {
    title: '工作任务单审核',
    list: 'dshwjlistDangerRecord',
    order: true,
    choices: () => passOrReturn(orderPassed, orderReturned),
    returns: choice => choice === orderReturned,
    send: ({ entry: { id, status }, choice, auditOpinion }) =>
      cityPost('tjUavPlanWorkTicketReview', { id, reviewResults: choice, auditOpinion, status }),
  },
  cityMonth: cityPlan('计划审核', monthPlans),
  cityChange: cityPlan('计划变更审核', planChanges),

  airspace: {
    ...cloud(
      '空域审批',
      { detail: 'getDayDetail', id: 'dayTaskId', decide: 'dayPlanReviewSubmit' },
      ({ detail, choice, auditOpinion, user }) => ({
        id: detail.id,
        reviewFlag: choice === passed ? 1 : 2,
        auditOpinion,
        status: detail.status,
        // the refusals "2" to "4" are the reasons 1 to 3; an airspace that is passed has the reason 4
        airspaceRefuseReason: choice === passed ? 4 : Number(choice) - 1,
        createBy: user,
      }),
    ),
    airspace: true,
    choices: () => [{ value: passed, label: '通过' }, ...airspaceRefusals],
    returns: choice => choice !== passed,
  },
  year: cloud(
    '年计划审核',
    { detail: 'getYearDetail', id: 'yearTaskId', decide: 'planYearAudit' },
    ({ detail, choice, auditOpinion, user }) => ({
      id: detail.id,
      reviewFlag: choice,
      auditOpinion,
      status: detail.status,
      createBy: user,
    }),
  ),
  month: cloud(
    '月计划审核',
    { detail: 'getMonthDetail', id: 'monthTaskId', decide: 'planMonthAudit' },
    ({ detail, choice, auditOpinion, user }) => ({
      id: detail.id,
      reviewFlag: choice,
      auditOpinion,
      status: detail.status,
      auditUser: user,
    }),
  ),
  week: cloud(
    '周计划审核',
    { detail: 'getWeekDetail', id: 'weekTaskId', decide: 'planWeekAudit' },
    ({ detail, choice, auditOpinion, user }) => ({
      planTaskId: detail.id,
      reviewResults: choice,
      auditOpinion,
      createBy: user,
    }),
  ),
  order: {
    ...cloud(
      '工作任务单审核',
      { detail: 'getWorkTaskDetail', id: 'workTaskId', decide: 'planWorkTaskAudit' },
      ({ detail, choice, auditOpinion, permitMode, user }) => ({
        planTaskId: detail.id,
        ...(awaitsPermit(detail)
          ? { reviewResults: passed, permitMode }
          : { reviewResults: choice, reviewFlag: choice, auditOpinion }),
        createBy: user,
      }),
    ),
    order: true,
    permits: awaitsPermit,
    // a permit can only be given: the request has no refusal
    choices: order => (awaitsPermit(order) ? [{ value: passed, label: '许可' }] : passOrReturn()),
  },
  yearChange: cloud(
    '年计划变更审核',
    { detail: 'getYearPlanChangeDetail', id: 'yearPlanChangeDetailId', decide: 'planYearPlanChangeAudit' },
    ({ entry, detail, choice, auditOpinion, user }) => ({
      id: detail.id,
      reviewResults: choice,
      auditOpinion,
      createBy: entry.createBy,
      reviewUser: user,
      status: detail.status,
      changeStartDateStr: detail.changeStartDate,
      changeEndDateStr: detail.changeEndDate,
      yearId: detail.yearId,
    }),
  ),
  monthChange: cloud(
    '月计划变更审核',
    { detail: 'getMonthPlanChangeDetail', id: 'monthPlanChangeDetailId', decide: 'planMonthPlanChangeAudit' },
    ({ detail, choice, auditOpinion, user }) => ({
      planTaskId: detail.id,
      reviewResults: choice,
      auditOpinion,
      createBy: user,
      status: detail.status,
      planType: detail.planType,
      reviewFlag: choice,
    }),
  ),
  orderChange: cloud(
    '工作任务单变更审核',
    { detail: 'getWorkTaskChangeDetail', id: 'workTaskChangeDetailId', decide: 'planWorkTaskChangeAudit' },
    ({ detail, choice, auditOpinion, user }) => ({
      id: detail.id,
      reviewResults: choice,
      auditOpinion,
      createBy: user,
      updateBy: user,
      currentPeople: user,
    }),
  ),
} satisfies Record<string, Audit>

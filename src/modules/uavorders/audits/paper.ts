import { spokenTime } from '@/kit/dates/format'
import type { Fact } from '@/kit/record/Facts.vue'
import type { AssumedPlanMembers, AssumedToDoMembers } from '../assumed'
import { basicFacts, crewFacts, type Order, orderTexts } from '../orders/order'

/** What the pilot has confirmed on site. */
interface DayConfirm {
  lineSection?: string
  weather?: string
  windScale?: string
  isAffectFlight?: string
  isApplyAirspace?: string
  otherProblems?: string
  submitUserName?: string
  submitTime?: string
  confirmFiles?: { filePath: string }[]
}
/** The plan, airspace, order or change that is decided on: its row in the to-do list, or its detail. */
export interface Paper extends Partial<Order>, AssumedPlanMembers, AssumedToDoMembers {
  planId?: string
  createBy?: string
  planType?: string
  yearId?: string
  changeStartDate?: string
  changeEndDate?: string
  xsglPlanDayConfirm?: DayConfirm
}

export const paperFacts = (paper: Paper): Fact[] => [
  ['名称', paper.title || paper.planName || paper.taskName],
  ...basicFacts(paper),
  ['区段', paper.lineSection],
  ...crewFacts(paper),
  ['变更后开始', paper.changeStartDate],
  ['变更后结束', paper.changeEndDate],
  ['变更说明', paper.changeDescription],
  ['提交人', paper.changeUserName || paper.createName],
  ['提交时间', spokenTime(paper.createDate)],
]
export const paperTexts = (paper: Paper): Fact[] => [
  ...orderTexts.map(([key, label]): Fact => [label, paper[key]]),
  ['备注', paper.remarks],
]
export const confirmFacts = (site: DayConfirm): Fact[] => [
  ['区段', site.lineSection],
  ['现场天气', site.weather],
  ['现场风力', site.windScale],
  ['影响飞行', site.isAffectFlight],
  ['申请空域', site.isApplyAirspace],
  ['其他问题', site.otherProblems],
  ['确认人', site.submitUserName],
  ['确认时间', spokenTime(site.submitTime)],
]

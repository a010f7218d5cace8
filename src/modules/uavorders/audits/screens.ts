import { screen } from '@/core/screens'

const audit = <const Kind extends string>(kind: Kind) => screen(() => import('./audit.vue'), { kind })
export const screens = {
  uavPlanReviewList: audit('cityAirspace'),
  uavPlanWorkTicketReviewList: audit('cityOrder'),
  mouthPlanReviewList: audit('cityMonth'),
  changeMouthPlanReviewList: audit('cityChange'),
  newYearDetail: audit('year'),
  newMonthDetail: audit('month'),
  newWeekDetail: audit('week'),
  newWorkTaskDetail: audit('order'),
  newDayDetail: audit('airspace'),
  newYearPlanChangeDetail: audit('yearChange'),
  newMonthPlanChangeDetail: audit('monthChange'),
  newWorkTaskChangeDetail: audit('orderChange'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}

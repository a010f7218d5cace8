import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const inCity = (id: string, status: string, lineName = '220kV泉东线') => ({
  as: 'sunhao',
  params: { item: { id, status, lineName, workContent: '001-020号精细化巡视', createName: '徐明' } },
})
const inProvince = (planId: string) => ({ as: 'gaolin', params: { item: { planId, createBy: 'u-xuming' } } })

export const samples: Samples<typeof screens> = {
  uavPlanReviewList: inCity('airspace-1', '1'),
  uavPlanWorkTicketReviewList: inCity('order-1', '01'),
  mouthPlanReviewList: inCity('month-1', '1'),
  changeMouthPlanReviewList: inCity('change-1', '1'),
  newYearDetail: inProvince('Year-1'),
  newMonthDetail: inProvince('Month-1'),
  newWeekDetail: inProvince('Week-1'),
  newWorkTaskDetail: inProvince('cloud-order-3'),
  newDayDetail: inProvince('Day-1'),
  newYearPlanChangeDetail: inProvince('YearPlanChange-1'),
  newMonthPlanChangeDetail: inProvince('MonthPlanChange-1'),
  newWorkTaskChangeDetail: inProvince('change-cloud-order-6'),
}

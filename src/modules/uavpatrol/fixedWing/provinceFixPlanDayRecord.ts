import { goHome, goto } from '@/core/screens'
import type { FlightPlan } from '@/domain/flight/dayPlan'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { recordsPage, type WingRecord } from './requests'

/** The flights that have been written down for a fixed wing's plan. */
export const provinceFixPlanDayRecordCtrl = ({ item: plan }: { item: FlightPlan }) =>
  listScreen<WingRecord>({
    title: '固定翼飞行记录',
    corner: () => ({ label: '首页', run: goHome }),
    pages: ({ pageNo }) => recordsPage(plan, pageNo),
    row: ({ towerSection, flyDistance, intimeStr, outTimeStr, uavUserName }) => ({
      title: `杆塔区段 ${towerSection ?? ''}`,
      right: flyDistance && `里程 ${flyDistance}`,
      lines: [
        intimeStr && `起飞 ${spokenTime(intimeStr)}`,
        outTimeStr && `降落 ${spokenTime(outTimeStr)}`,
        uavUserName,
      ],
    }),
    open: item => goto('provinceFixPlanDayRecordDetail', { item }),
    buttons: () => [
      { label: '新增记录', look: 'main', run: () => goto('provinceFixPlanDayRecordAdd', { item: plan }) },
    ],
  })

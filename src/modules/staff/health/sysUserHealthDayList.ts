import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { namesOf } from '@/kit/form'
import { listScreen } from '@/kit/list'
import { dayReports } from './assumed'
import type { DayHealth } from './records'

/** The daily reports of a user. Opened from a menu, they are one's own. */
export function sysUserHealthDayListCtrl({ item = context.user.id }: { item?: string } = {}) {
  const statusName = namesOf('HEALTH_STATUS')
  return listScreen<DayHealth>({
    title: '健康上报记录',
    pages: ({ pageNo }) => dayReports(pageNo, item),
    row: row => ({
      title: spokenTime(row.createDateStr),
      right: statusName(row.healthStatus),
      lines: [
        [row.upTemperature && `上午${row.upTemperature}℃`, row.dowmTemperature && `下午${row.dowmTemperature}℃`]
          .filter(Boolean)
          .join(' · '),
      ],
    }),
    open: row => goto('sysDayReportDetails', { item: row.id! }),
  })
}

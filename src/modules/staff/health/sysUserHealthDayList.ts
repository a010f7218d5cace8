import { reactive } from 'vue'
import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { dictItems } from '@/kit/form/dictionaries'
import { listScreen } from '@/kit/list/listScreen'
import { dayReports } from './assumed'
import type { DayHealth } from './records'

/** The daily reports of a user. Opened from a menu, they are one's own. */
export function sysUserHealthDayListCtrl({ item = context.user.id }: { item?: string } = {}) {
  const names = reactive({ items: [] as readonly DictItem[] })
  void dictItems('HEALTH_STATUS').then(items => (names.items = items ?? []))
  const statusOf = ({ healthStatus = '' }: DayHealth) =>
    names.items.find(({ value }) => String(value) === String(healthStatus))?.label
  return listScreen<DayHealth>({
    title: '健康上报记录',
    pages: ({ pageNo }) => dayReports(pageNo, item),
    renewsOnReturn: true,
    row: row => ({
      title: spokenTime(row.createDateStr),
      right: statusOf(row),
      lines: [
        [row.upTemperature && `上午${row.upTemperature}℃`, row.dowmTemperature && `下午${row.dowmTemperature}℃`]
          .filter(Boolean)
          .join(' · '),
      ],
    }),
    open: row => goto('sysDayReportDetails', { item: row.id! }),
  })
}

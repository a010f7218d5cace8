import { context, onLogout } from '@/core/context'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { figure } from '@/kit/chart/charts'
import { keptDays } from '@/kit/dates/keptDays'
import { listFilter } from '@/kit/filter/listFilter'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import { barredDays, statisticsDays } from '../periods'
import { asChoices, type Office, officesBelow } from '@/domain/pick/offices'
import { type Figure, tongji } from './shared'

declare module '@/core/context' {
  interface Context {
    /** The offices to choose from. The patrol rates of the cameras offer them too. */
    unitList_chuqinlv?: Office[]
  }
}
/** The office that was chosen last. The screen opens with it again. */
let lastOfficeId: string | undefined
onLogout(() => {
  lastOfficeId = undefined
})

interface DutyRow {
  empName?: string
  /** Days at work. */
  cqts?: Figure
  /** Towers patrolled. */
  xsgts?: Figure
}

async function offices() {
  context.unitList_chuqinlv ??= await officesBelow()
  return context.unitList_chuqinlv
}
/** The conditions that the screen opens with: the office that was chosen last, and no name. */
function startConditions() {
  const officeId = lastOfficeId ?? context.user.office?.id ?? ''
  const office = [context.user.office, ...asList(context.unitList_chuqinlv)].find(listed => listed?.id === officeId)
  return { officeId, officeIdLabel: office?.name ?? '', name: '' }
}

/** Each employee's days at work and towers patrolled, with their sums. */
export function attendanceRateCtrl() {
  void offices()
  const period = keptDays('attendanceRate', statisticsDays({ refuses: { to: barredDays } }))
  const filter = listFilter(
    [
      { key: 'officeId', label: '班组', offers: async () => asChoices(await offices()), optional: true },
      { key: 'name', param: 'empName', label: '姓名', optional: true },
    ],
    { start: startConditions(), button: '查询' },
  )

  async function load(conditions: Params) {
    if (conditions.officeId) lastOfficeId = String(conditions.officeId)
    const params = { startDateStr: period.from, endDateStr: period.to, ...conditions }
    const rows = asList((await tongji<{ list: DutyRow[] }>('dutyReportList', params)).list)
    // rounded, as tenths of days do not add up exactly: 0.1 + 0.2 is 0.30000000000000004
    const sum = (member: 'cqts' | 'xsgts') =>
      Number(rows.reduce((all, row) => all + (figure(row[member]) ?? 0), 0).toFixed(6))
    return {
      table: tableOf<DutyRow>(
        [...rows, { empName: '合计', cqts: sum('cqts'), xsgts: sum('xsgts') }],
        [
          { label: '姓名', text: row => row.empName },
          { label: '出勤天数', text: row => row.cqts },
          { label: '巡视杆塔数', text: row => row.xsgts },
        ],
      ),
    }
  }
  return reportScreen({
    title: '出勤率',
    period,
    loadsOn: 'search',
    filter,
    views: [{ load }],
    pull: () => filter.set(startConditions()),
  })
}

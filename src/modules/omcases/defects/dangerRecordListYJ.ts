import { context } from '@/core/context'
import { type DangerRecord, kindName } from '@/domain/danger/dangerRecord'
import { gradeNamed } from '@/domain/danger/grades'
import { placeConditions, teams } from '@/domain/danger/reviewConditions'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen, serverPage } from '@/kit/list'
import { since } from '@/kit/dates/pickDate'

/** Which records a figure in the ledger's statistics counts. The list shows these records. */
interface Search {
  /** 1 lists hazards, 2 defects, none both. */
  type?: 1 | 2
  lineId?: string
  officeId?: string
  towerId?: string
  startDate?: string
  endDate?: string
}
const date = since(2016)

/** The hazards and defects behind a figure of a line, a tower or a team; they are only listed. */
export function dangerRecordListYJCtrl({ dangerRecord_search: search }: { dangerRecord_search: Search }) {
  const { type } = search
  /** A condition that is preset to the place of the figure. Only the id of this place is known, not its name. */
  const place = (condition: Condition, param: 'officeId' | 'lineId' | 'towerId'): Condition => ({
    ...condition,
    param,
    cleared: search[param],
    clearedLabel: search[param] && `所选${condition.label}`,
  })
  const [line, tower] = placeConditions('officeId')
  const filter = listFilter(
    [
      place({ key: 'officeId', label: '班组', offers: teams }, 'officeId'),
      place(line, 'lineId'),
      place(tower, 'towerId'),
      { key: 'dangerRange', label: '等级', dict: type === 1 ? 'defect_danger_range' : 'DANGER_TYPE_DESCRIBE_GRADE' },
      { key: 'actName', label: '当前环节', encode: 'uri' },
      { key: 'recordRemarks', label: '问题描述', encode: 'uri' },
      { key: 'startDate', label: '开始日期', date, cleared: search.startDate },
      { key: 'endDate', label: '结束日期', date, cleared: search.endDate },
    ],
    { button: '查询' },
  )
  // the list begins with the conditions of the figure, and each pull goes back to them
  filter.reset()

  const screen = listScreen<DangerRecord>({
    title: `${type ? kindName(type) : '隐患缺陷'}列表`,
    filter,
    pages: ({ pageNo, conditions }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/recordYJ/findDangerRecordPage',
        params: { ...conditions, type, userId: context.user.id },
        timeout: 15_000,
        success: '0',
        paging: counted(15),
      }),
    row: row => ({
      title: row.towerName,
      grade: gradeNamed(row.dangerRangeStr),
      lines: [
        `${kindName(row.dangerRecordType)}：${row.recordRemarks ?? ''}`,
        [row.empName, spokenTime(row.recordStartTimeStr), row.task?.name].filter(Boolean).join('　'),
      ],
    }),
  })
  return Object.assign(screen, {
    pull() {
      filter.reset()
      return screen.restart()
    },
  })
}

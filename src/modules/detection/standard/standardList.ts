import { ref } from 'vue'
import { context } from '@/core/context'
import { enterStandard } from '@/domain/detection/kinds'
import { type StandardCode, standardKinds } from '@/domain/detection/standardKinds'
import { stationItems } from '@/domain/pick/staff'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { counted, sendAndTell, serverPage } from '@/kit/list'
import { type RecordList, recordList } from '../frame/recordList'
import { standardForms } from './kinds'
import { type StandardKind, type StandardRecord, verdictOf } from './records'

type Row = StandardRecord & { id: string }

const conditionsOf = ({ conditions }: StandardKind): Condition[] => [
  { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE' },
  { key: 'lineName', label: '线路名称', encode: 'uri' },
  ...conditions,
  { key: 'officeId', label: '运检站', offers: stationItems },
  // sticky: a date that is emptied by hand stays in force until the reset
  { key: 'beginDetectDate', label: '开始日期', date: {}, sticky: true },
  { key: 'endDetectDate', label: '结束日期', date: {}, sticky: true },
  { key: 'isNew', label: '记录范围', items: [{ value: '1', label: '最新记录' }], cleared: '1' },
]

/**
 * The pages of the salt density list, whose server counts the rows of `details`. A record whose details fill more than
 * one page comes on each of them; it is listed once.
 */
function byDetails(): RecordList<Row>['page'] {
  let latest: Row[][] = []
  return async (pageNo, request) => {
    if (pageNo === 1) latest = []
    // an answer that comes after the list was loaded anew belongs to the pages before that
    const pages = latest
    let detailCount = 0
    const page = await serverPage<Row>(pageNo, {
      ...request,
      took(answer, rows) {
        detailCount = Number((answer.t as { count?: number } | undefined)?.count)
        request.took?.(answer, rows)
      },
    })
    if ('refused' in page) return page
    pages[pageNo - 1] = page.rows
    const allRows = pages.slice(0, pageNo).flat()
    const loadedDetails = allRows.reduce((sum, row) => sum + (row.details?.length ?? 0), 0)
    const isFirstOfRecord = (row: Row) => allRows.find(({ id }) => id === row.id) === row
    return {
      rows: page.rows.filter(isFirstOfRecord),
      more: page.rows.length > 0 && loadedDetails < detailCount,
      isCounted: true,
    }
  }
}

export function standardListCtrl({ code }: { code: StandardCode }) {
  const kind = standardForms[code]
  const { name, family } = standardKinds[code]
  /** Whether the server counts the user among those who look after the lines: only they change and delete records. */
  const isSbzr = ref(false)
  const usual = { method: 'post', success: '0', timeout: 15_000 } as const

  return recordList<Row>({
    title: name,
    code,
    filter: listFilter(conditionsOf(kind), { start: { isNew: '1' } }),
    orders: [
      { value: kind.orderBy[0], label: '按检测时间' },
      { value: kind.orderBy[1], label: '按线路杆塔' },
    ],
    request: (conditions, orderBy) => ({
      ...usual,
      url: `/olvuDetection${family}/list`,
      params: { ...conditions, orderBy },
      paging: counted(8),
      took({ flag }) {
        if (String(flag) === '1') isSbzr.value = true
      },
    }),
    page: kind.countsDetails ? byDetails() : undefined,
    row: row => ({
      title: nameOfTower(row) + (row.endTowerNo ? `~${row.endTowerNo}` : ''),
      right: verdictOf(kind, row)?.text,
      tone: verdictOf(kind, row)?.tone,
      lines: [
        kind.rowText?.(row),
        [spokenTime(row.detectDate?.slice(0, 10)), row.managerName || row.userName].join(' '),
      ],
    }),
    open: ({ id }) => enterStandard(family, { id, show: '1' }),
    actions: ({ id }) => [isSbzr.value && { label: '修改', run: () => enterStandard(family, { id, show: '2' }) }],
    add: () => enterStandard(family, { show: '0' }),
    remove: {
      offered: () => isSbzr.value,
      confirm: ['删除', '确定删除吗？'],
      run: ({ id }) =>
        sendAndTell({
          ...usual,
          url: `/olvuDetection${family}/deleteApply`,
          params: { id, userId: context.user.id },
          wait: '删除中...',
          done: '删除成功',
        }),
    },
  })
}

import type { Params } from '@/core/http'
import { gotoDetail } from '@/core/screens'
import { type DangerRecord, kindName } from '@/domain/danger/dangerRecord'
import { dangerPage } from '@/domain/danger/dangerRows'
import type { RowsKey } from '@/domain/danger/listTies'
import { reviewConditions } from '@/domain/danger/reviewConditions'
import { publishRemover } from '../trail'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { listScreen, type ListScreen } from '@/kit/list'

interface ReviewList {
  /** Hazards or defects. */
  dangerRecordType: 1 | 2
  url: string
  fixed?: Params
  /** The parameter that names the tab, and its codes: what waits for the user, all records, and the open ones. */
  tab: string
  tabs: readonly [toDo: string, all: string, open: string]
  /** The parameter that names a state of the workflow. */
  state: string
  /** Conditions that only this list has. */
  more?: readonly Condition[]
  /** A tab shows how many rows it has. */
  counted?: boolean
  /** The number by which `publishRemover` knows the list. */
  deleteItem_type: 8 | 9
  rowsKey: RowsKey
  open: (row: DangerRecord) => void
}

/** Records for reviewers, on three tabs, with a search; a record that was decided leaves the list. */
function reviewList({ dangerRecordType, url, fixed, state, more, counted, ...kind }: ReviewList) {
  const name = kindName(dangerRecordType)
  const page = dangerPage(true, kind.rowsKey)
  const states = ['/defects/findDangerStatue', { dangerRecordType }] as const
  // these lists are not searched by who reported
  const conditions = reviewConditions({ states, state, more }).filter(({ key }) => key !== 'deptId')

  const screen: ListScreen<DangerRecord> = listScreen({
    title: `${name}管理`,
    tabs: {
      items: ['我的待办', `${name}查询`, '未闭环'].map((label, index) => ({
        label,
        code: kind.tabs[index],
        due: index === 0,
      })),
      counts: ({ length }, tab) => (counted ? { [tab]: length } : undefined),
    },
    filter: listFilter(conditions, { button: '查询' }),
    pages: ({ tab, conditions }) =>
      page({ url, params: { dangerRecordType, ...fixed, ...conditions, [kind.tab]: tab } }),
    open: kind.open,
  })
  publishRemover(kind.deleteItem_type, ({ id }) => {
    screen.list.remove(row => row.id === id)
    if (counted) screen.counts[screen.tab] = screen.rows.length
  })
  return Object.assign(screen, { bySeverity: true })
}

export const defectsShenHeYJCtrl = () =>
  reviewList({
    dangerRecordType: 1,
    url: '/defects/defectsTodoList',
    tab: 'doListType',
    tabs: ['7', '6', '4'],
    state: 'reportStatue',
    deleteItem_type: 8,
    rowsKey: 'nextListYJ',
    open: row => gotoDetail('defectsShenHeDetailYJ', row),
  })

export const recordShenHeYJCtrl = () =>
  reviewList({
    dangerRecordType: 2,
    url: '/recordYJ/defectsTodoList',
    fixed: { firstDateStr: '', endDateStr: '', dangerSources: 2 },
    tab: 'type',
    tabs: ['0', '1', '2'],
    state: 'taskDefinitionKey',
    more: [
      { key: 'sblxstr', label: '部件', encode: 'uri' },
      { key: 'fxbxstr', label: '缺陷分类', encode: 'uri' },
      { key: 'isSoonDeal', label: '处理方式', items: [{ value: '1', label: '立即处理' }], optional: true },
    ],
    counted: true,
    deleteItem_type: 9,
    rowsKey: 'nextYJList',
    open: row => gotoDetail('recordShenHeDetailYJ', row.id),
  })

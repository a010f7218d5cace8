import { context } from '@/core/context'
import { ok, type Params } from '@/core/http'
import { whenOutdated } from '@/core/renewal'
import { goHome, goto } from '@/core/screens'
import { gradeMark } from '@/domain/danger/grades'
import { rememberRows } from '@/domain/danger/listTies'
import { placeConditions, stateItems } from '@/domain/danger/reviewConditions'
import { loadToDoCounts } from '@/domain/menus/toDoMenu'
import { asChoices, officesBelow } from '@/domain/pick/offices'
import { publishRemover } from '../trail'
import { listFilter } from '@/kit/filter/listFilter'
import { type Counts, listScreen, type ListScreen, serverPage } from '@/kit/list'
import { selectors } from './assumed'
import { caseRow } from './caseFields'
import { type Case, get } from './requests'

const dangerTodoList = '/olvuHiddenDangerYJ/dangerTodoList'
/** The selector of the cases that wait for the user. */
const waiting = '7'
const gotoDetail = ({ id }: Case) => goto('dangerRecordDetails', { id })
/** The scheme by which defects are graded: 一般, 严重, 危急. */
const bySeverity = '0'
const isCase = (row: Pick<Case, 'dangerRecordType'>) => String(row.dangerRecordType) === '1'

/** Loads the rows of a list, and remembers those of the latest load for the "下一条" of their reviews. */
function rowsForReview() {
  let latestLoad = 0
  return (url: string, params: Params) => {
    const thisLoad = ++latestLoad
    return serverPage<Case>(1, {
      method: 'get',
      url,
      params,
      timeout: 15_000,
      success: '1',
      took({ t }, rows) {
        if (t && thisLoad === latestLoad) rememberRows(rows, 'nextListYJ')
      },
    })
  }
}

export const dangerDealListCtrl = () =>
  listScreen<Case>({
    title: '隐患处理',
    pages: () =>
      serverPage(1, {
        method: 'get',
        url: '/olvuHiddenDangerYJ/findListForDeal',
        params: { current: context.user.id },
        success: '1',
      }),
    row: caseRow,
    open: gotoDetail,
  })

export function dangerManageCtrl() {
  const rows = rowsForReview()
  const asker = { current: context.user.id, dangerRecordType: 1 }
  const fixed = { pageSize: 4, pageNo: 1, ...asker, firstNode: context.firstNode ?? '' }
  const [line, tower] = placeConditions('recordUnitId')
  const filter = listFilter(
    [
      { key: 'recordUnitId', label: '单位', offers: async () => asChoices(await officesBelow()) },
      { key: 'taskDefinitionKey', label: '当前环节', offers: () => stateItems('/olvuHiddenDangerYJ/findDangerStatue') },
      { key: 'dangerRange', label: '隐患级别', dict: 'defect_danger_range' },
      line,
      tower,
      { key: 'firstDateStr', label: '时间', date: {} },
      { key: 'endDateStr', label: '至', date: {} },
    ],
    { button: '查询' },
  )
  /** Until there was a search, the request names no condition. */
  let searched = false
  filter.onSearch(() => (searched = true))

  async function getListCount(): Promise<Counts | undefined> {
    const answer = await get<Counts>('/defects/getListCount', { types: waiting, ...asker })
    // the count comes alone, under a name that nobody knows
    if (ok(answer, '1')) return { [waiting]: Object.values(answer.t ?? {})[0] }
  }
  return listScreen<Case>({
    title: '隐患管理',
    tabs: {
      items: [
        { code: waiting, label: '我的待办', due: true },
        { code: selectors.all, label: '隐患查询' },
        { code: selectors.open, label: '未闭环' },
      ],
      counts: ({ length }, tab) => (tab === waiting ? getListCount() : { [tab]: length }),
    },
    filter,
    pages: ({ tab, conditions }) => rows(dangerTodoList, { ...fixed, typeOfSelect: tab, ...(searched && conditions) }),
    row: caseRow,
    open: gotoDetail,
  })
}

/** The cases and the defects that wait for the user's step. The code of a tab is the `dangerRecordType` of its rows. */
export function recordDaiBanSJCtrl() {
  const rows = rowsForReview()
  async function getDaiBanShuLiang() {
    const counts = await loadToDoCounts()
    if (counts) Object.assign(screen.counts, { 1: counts.dangerNum2, 2: counts.dangerNum3 })
  }
  void getDaiBanShuLiang()
  // not needed on the tab of the defects, which asks for the counts whenever it loads its rows
  whenOutdated(() => {
    if (screen.tab === '1') void getDaiBanShuLiang()
  })

  const screen: ListScreen<Case> = listScreen({
    title: '待办',
    tabs: {
      items: [
        { code: '1', label: '隐患', due: true },
        { code: '2', label: '缺陷', due: true },
      ],
    },
    pages({ tab }) {
      if (tab === '1') return rows(dangerTodoList, { typeOfSelect: waiting })
      void getDaiBanShuLiang()
      return rows('/recordYJ/defectsTodoList', { dangerRecordType: 2, current: context.user.id, type: '0' })
    },
    row: row => (isCase(row) ? caseRow(row) : { ...caseRow(row), grade: gradeMark(row.dangerRange, bySeverity) }),
    open: row => (isCase(row) ? gotoDetail(row) : goto('recordShenHeDetailYJ', { item: row.id })),
    corner: () => ({ label: '任务', run: () => goto('daiBanForXunShiYJ') }),
    back: goHome,
  })
  // a case or defect that has been reviewed leaves its tab; 7 is the number of this list
  publishRemover(7, ({ id, dangerRecordType: tab = '' }) => {
    screen.list.remove(row => row.id === id)
    const count = Number(screen.counts[tab])
    if (count > 0) screen.counts[tab] = count - 1
  })
  return screen
}

import { context, isProvincial } from '@/core/context'
import type { Params } from '@/core/http'
import { whenOutdated } from '@/core/renewal'
import { gotoDetail, onShown } from '@/core/screens'
import { listScreen, type ListTable } from '@/kit/list'
import { countOf, deleteRecord, names, recordsPage, type Register, type RegisterRow } from '../requests'
import { correctable, rowLook } from '../rows'
import { type Memory, takeTab } from '../tabMemory'

type DetailState = 'defectMyDetail' | 'hazardMyDetail' | 'provinceDefectMyDetail' | 'provinceHazardMyDetail'
interface ListRow extends Register {
  detail: DetailState
}

/** All defects, or all hazards, that were reported at a tower. */
export function historyListCtrl(params: ListRow & { towerId: string; provincialOnly?: boolean }) {
  const { what, towerId, detail, provincialOnly } = params
  return listScreen<RegisterRow>({
    title: `历史${names[what]}`,
    key: row => row.id,
    pages: async ({ pageNo }) => (provincialOnly && !isProvincial() ? [] : recordsPage(params, pageNo, { towerId })),
    row: row => rowLook(what, row),
    open: row => gotoDetail(detail, row),
  })
}

const waitingTab = '1'
const doneTab = '2'
interface TwoTabs extends Pick<ListTable<RegisterRow>, 'title' | 'open' | 'actions'> {
  labels: [string, string]
  memory: Memory
  /** The parameters of a tab's count and of its pages. */
  filter: (tab: string) => Params
}
/** A list with a tab of records that wait, and one of records that are dealt with. */
function twoTabs(register: Register, { labels, memory, filter, ...table }: TwoTabs) {
  takeTab(memory)
  const [waiting, done] = labels
  const items = [
    { code: waitingTab, label: waiting, due: true },
    { code: doneTab, label: done, due: false },
  ]
  const screen = listScreen<RegisterRow>({
    ...table,
    tabs: { items, kept: memory, showsZero: true },
    // a new report pushes the last row of a page on to the next page: without the key it would be listed twice
    key: row => row.id,
    pages: ({ pageNo, tab }) => recordsPage(register, pageNo, filter(tab)),
    row: row => rowLook(register.what, row),
  })
  async function count(tab: string) {
    screen.counts[tab] = await countOf(register, 'getMyCount', filter(tab))
  }
  function countBoth() {
    for (const { code } of items) void count(code)
  }
  countBoth()
  whenOutdated(countBoth)
  onShown(() => {
    const tab = takeTab(memory)
    if (tab !== screen.tab) void screen.show(tab)
  })
  return Object.assign(screen, { count })
}

/** The defects that the user has reported: those he can still correct, and the others. */
export function defectMyListCtrl(params: ListRow & { edit: 'defectXg' | 'provinceDefectXg' }) {
  const screen = twoTabs(params, {
    title: '我的缺陷',
    labels: ['待处理', '已处理'],
    memory: 'myDefectType',
    filter: findStatus => ({ foundUser: context.user.id, findStatus }),
    open: gotoxqDetail,
    actions: row => [
      correctable(row) && { label: '删除', look: 'danger', run: () => nextDel(row.id) },
      correctable(row) && { label: '修改', run: () => gotoxqDetail(row) },
    ],
  })
  function gotoxqDetail(row: RegisterRow) {
    // the tab to come back to
    context.myDefectType2 = correctable(row) ? waitingTab : doneTab
    gotoDetail(correctable(row) ? params.edit : params.detail, row)
  }
  async function nextDel(id: string): Promise<void> {
    // the list is loaded again after a refusal too: an earlier deletion, whose answer got lost, may have arrived
    if (await deleteRecord('defect', id)) await Promise.all([screen.count(waitingTab), screen.show(waitingTab)])
  }
  return screen
}

/** What waits for the user's review, and what he has reviewed; the server knows who asks. */
export const shListCtrl = (
  params: ListRow & { review: 'defectSh' | 'hazardSh' | 'provinceDefectSh' | 'provinceHazardSh' },
) =>
  twoTabs(params, {
    title: `${names[params.what]}审核`,
    labels: ['待审核', '已审核'],
    memory: 'shenheType',
    filter: sheheType => ({ sheheType }),
    open(row, tab) {
      // the tab to come back to
      context.shenheType2 = tab
      gotoDetail(tab === doneTab ? params.detail : params.review, row)
    },
  })

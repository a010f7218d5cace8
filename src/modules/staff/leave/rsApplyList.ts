import { reactive } from 'vue'
import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { settle } from '@/domain/approvals/settle'
import { spokenDays } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { type Actions, counted, listScreen, serverPage } from '@/kit/list'
import { cameBack, isBegun, type Leave, olvuApplyApp, opened, type OpenedFor, rejected } from './application'
import { forgetBegun } from './begunLeave'

/** The applicant has the next step: to submit, or to submit once more. */
const withApplicant = (row: Leave) => cameBack(row) || isBegun(row)
/** "明天，共1天" */
function daysOf({ applyStart, applyEnd, applyDays }: Leave) {
  const days = spokenDays(applyStart, applyEnd)
  return days && applyDays ? `${days}，共${applyDays}天` : days
}
const tabs = { own: '1', toDecide: '2', decided: '3' }

/** Applications for leave: the user's own, and those that he decides on. */
export function rsApplyListCtrl() {
  const menu = reactive({ applyStateList: [] as DictItem[], applyTypeList: [] as DictItem[] })
  async function loadMenu() {
    const answer = await olvuApplyApp<Partial<typeof menu> | undefined>('loadMenu', { userId: context.user.id })
    if (!ok(answer, '0')) return
    menu.applyStateList = asList(answer.t?.applyStateList)
    menu.applyTypeList = asList(answer.t?.applyTypeList)
  }
  void loadMenu()
  const nameOf = (items: DictItem[], code?: string) => items.find(({ value }) => String(value) === String(code))?.label

  const filter = listFilter([
    { key: 'applyType', label: '请假类型', offers: async () => menu.applyTypeList },
    { key: 'applyState', label: '申请状态', offers: async () => menu.applyStateList },
    { key: 'applyPersonName', label: '申请人' },
    { key: 'depName', label: '部门' },
  ])
  /** After a search, or once the conditions were cleared, each request names them, also the empty ones. */
  let hasSearched = false
  filter.onSearch(() => (hasSearched = true))
  function cleanSearch() {
    filter.reset()
    hasSearched = true
  }

  /** The button that takes an application back, or deletes it, once the user has confirmed that. */
  function settling(label: string, path: string, params: Params) {
    const action = settle(label, {
      url: `/olvuApplyApp/${path}`,
      params: { ...params, userId: context.user.id },
      success: '0',
      question: `确认${label}该请假申请吗？`,
      done: `${label}成功！`,
      tellBy: 'toast',
      arrived: cleanSearch,
    })
    async function run() {
      // true also where the answer got lost: what was typed into a deleted application must not go on in the next one
      const mayBeDone = await action.run()
      if (mayBeDone) forgetBegun(params.id)
      return mayBeDone
    }
    return { ...action, run }
  }
  const gotoDetail = (row: Leave, isReadOnly: OpenedFor) => goto('rsApplyForm', { item: { ...row, isReadOnly } })
  function actions(row: Leave, tab: string): Actions {
    const { id, taskDefKeyBackFlag } = row
    if (tab === tabs.toDecide) return [{ label: '去审批', look: 'main', run: () => gotoDetail(row, opened.toHandle) }]
    if (tab !== tabs.own) return []
    if (!withApplicant(row)) return [!!taskDefKeyBackFlag && settling('撤回', 'backTask', { id, taskDefKeyBackFlag })]
    return [
      { label: isBegun(row) ? '继续填写' : '重新提交', look: 'minor', run: () => gotoDetail(row, opened.toHandle) },
      { ...settling('删除', 'deleteApply', { id }), look: 'danger' },
    ]
  }

  return listScreen<Leave>({
    title: '请假申请',
    tabs: {
      items: [
        { code: tabs.own, label: '我的申请' },
        { code: tabs.toDecide, label: '待我审批' },
        { code: tabs.decided, label: '我已审批' },
      ],
      kept: 'rsApplyListType',
      tapped: cleanSearch,
    },
    filter,
    pulled: cleanSearch,
    empty: '暂无请假申请',
    pages: ({ pageNo, tab, conditions }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/olvuApplyApp/rsApplyList',
        params: { userId: context.user.id, listType: tab, ...(hasSearched && { state: '', ...conditions }) },
        timeout: 15_000,
        success: '0',
        paging: counted(15),
      }),
    row: row => ({
      title: [row.applyPersonName, row.applyTypeStr ?? nameOf(menu.applyTypeList, row.applyType)]
        .filter(Boolean)
        .join(' · '),
      right: isBegun(row) ? '未提交' : nameOf(menu.applyStateList, row.applyState),
      tone: row.applyState === rejected ? 'bad' : undefined,
      lines: [daysOf(row), row.applyReason],
    }),
    open(row, tab) {
      const isUsersTurn = tab === tabs.toDecide || (tab === tabs.own && withApplicant(row))
      gotoDetail(row, isUsersTurn ? opened.toHandle : opened.toRead)
    },
    actions,
    buttons: () => [{ label: '新建申请', look: 'main', run: () => goto('rsApplyForm', { item: '' }) }],
  })
}

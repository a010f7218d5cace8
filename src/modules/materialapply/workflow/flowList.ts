import { context } from '@/core/context'
import { alert, confirm, loading } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { alertRefusal, refusalText, store } from '@/core/refusals'
import { goto } from '@/core/screens'
import { markMessage, materialPage, storePage, systemError } from '@/domain/material/answers'
import { spokenTime } from '@/kit/dates/format'
import { type Actions, allPages, counted, listScreen, orShownAnew, sendAndTell } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { subjectOf } from '../applications/papers'
import { delayNumber, delayOf } from '../requisitions/requests'
import { currentStatus } from './assumed'
import { type Mode, modes } from './decision'
import { applicationSearch, requisitionSearch } from './searches'

interface FlowRow {
  id: string
  materialCode?: string
  mCode?: string
  applicantName?: string
  applyUnitName?: string
  applyTime?: string
  /** What a requisition is for; of a repair or scrap its current step. */
  rootName?: string
  remark?: string
  currentStatus?: string
  currentStatusStr?: string
  backFlag?: string
}

const kinds = {
  ly: {
    title: '领用管理',
    what: '领用申请',
    kept: 'listType',
    list: '/MaterialTwo/listTwoApp',
    search: requisitionSearch,
    withdrawal: { url: '/MaterialTwo/backTaskApp', question: '确定撤回该申请单?' },
    deletion: { url: '/MaterialTwo/deleteByActApp', question: '确认删除该申请吗?' },
    apply: () => goto('lysqTwoForm', { type: modes.apply }),
    inbound: undefined,
  },
  wx: {
    title: '维修审核列表',
    what: '维修申请',
    kept: 'listTypeWx',
    list: '/Material/wxshlbList2',
    search: () => applicationSearch('Wx'),
    withdrawal: { url: '/Material/backTaskApp', question: '确定撤回该维修单?' },
    deletion: { url: '/Material/deleteByActApp', question: '确认删除该维修单?' },
    apply: () => goto('wxsq', { wxsqPageType: '2' }),
    inbound: { label: '维修入库', run: () => goto('wxrk') },
  },
  bf: {
    title: '报废审核列表',
    what: '报废申请',
    kept: 'listTypeBf',
    list: '/Material/bfshlbList2',
    search: () => applicationSearch('Bf'),
    withdrawal: { url: '/Material/backBfTaskApp', question: '确定撤回该报废单?' },
    deletion: { url: '/Material/deleteBfByActApp', question: '确认删除该报废单?' },
    apply: () => goto('bfsq'),
    inbound: { label: '报废入库', run: () => goto('bfrk') },
  },
} as const
const [ownTab, toDecideTab] = ['1', '2']
const tabs = [
  { code: ownTab, label: '我的申请' },
  { code: toDecideTab, label: '待审批', due: true },
  { code: '3', label: '已审批' },
  { code: '4', label: '申请列表' },
]
const tones: Record<string, 'good' | 'bad' | undefined> = {
  [currentStatus.passed]: 'good',
  [currentStatus.returned]: 'bad',
}

async function getDelayApply({ id, backFlag }: FlowRow) {
  const answer = await loading(() => http(delayOf(id)))
  const number = delayNumber(answer)
  if (ok(answer, '1')) goto('lysqTwoDelayForm', { item: { id, backFlag } })
  else if (ok(answer, '2')) await confirm('提示信息', '该申请单申请物资已全部归还，不再发起延期申请！')
  else if (number) await confirm('提示信息', `该申请单已有延期申请！，申请单号为：${number}`)
  else await alert('提示', refusalText(answer) || systemError)
}

/** The applications of one `kind`, material ("ly"), repair ("wx") or scrap ("bf"), in the server's workflow. */
export function flowListCtrl({ kind, messageId }: { kind: keyof typeof kinds; messageId?: string }) {
  const { title, what, kept, list: url, withdrawal, deletion, apply, inbound } = kinds[kind]
  const search = kinds[kind].search()
  const isRequisition = kind === 'ly'
  /** The signature of the first decision. It also serves the others that are taken from this list. */
  const signature = { path: '' }
  markMessage(messageId)

  function gotoDetail({ id: item }: FlowRow, mode: Mode) {
    if (kind === 'ly') goto('lysqTwoForm', { item, type: mode })
    else goto(`${kind}sh2`, { item, ddType: mode, signature })
  }
  const request = (params: Params) =>
    isRequisition
      ? ({ method: 'post', url, params, timeout: 5000 } as const)
      : ({ method: 'get', url, params: { applicant: context.user.id, ...params }, timeout: 10_000 } as const)
  const page = (pageNo: number, params: Params) =>
    (isRequisition ? storePage : materialPage)<FlowRow>(pageNo, { ...request(params), paging: counted(5) })
  /** How many applications wait for the user's decision: the list opens on his own ones. */
  async function counts() {
    const first = { listType: toDecideTab, pageNo: 1, pageSize: 5 }
    const answer = await orNothing(http<{ count?: number } | undefined>({ ...request(first), quiet: true }))
    return answer && { [toDecideTab]: answer.t?.count || undefined }
  }
  /** Whether the last approver was faster than the applicant, who withdraws what his list still shows as running. */
  async function hasPassed(id: string) {
    const isIt = (row: FlowRow) => row.id === id
    const own = await loading(() => allPages(pageNo => page(pageNo, { listType: ownTab }), isIt))
    return own.rows?.find(isIt)?.currentStatus === currentStatus.passed
  }
  async function withdraw({ id }: FlowRow) {
    const request = { method: 'post', url: withdrawal.url, params: { id }, timeout: 60_000, success: null } as const
    if (await loading(() => store(request, alertRefusal)))
      void alert('提示', (await hasPassed(id)) ? '该申请已审批通过，未能撤回！' : '撤回成功！')
    return true // also after a refusal: the list is loaded again
  }
  async function removeItem({ id }: FlowRow) {
    const words = { wait: '删除中...', done: '删除成功!', refused: '删除失败!', tellBy: 'bottom' } as const
    await sendAndTell({ method: 'post', url: deletion.url, params: { id }, timeout: 5000, success: '0', ...words })
    return true // also after a refusal: an earlier try may have deleted it
  }
  function actions(row: FlowRow, tab: string): Actions {
    const isKnown = Object.values(currentStatus).includes(row.currentStatus ?? '')
    /** Whether this is the user's own application in that status. If its status is unknown, this is true for each. */
    const isOwnAnd = (status: string) => tab === ownTab && (!isKnown || row.currentStatus === status)
    return [
      !isRequisition && !!row.remark && { label: '备注', run: () => alert('备注', row.remark!) },
      isOwnAnd(currentStatus.running) && {
        label: '撤回',
        confirm: ['提示信息', withdrawal.question],
        run: () => orShownAnew(() => withdraw(row)),
        after: 'reload',
      },
      isOwnAnd(currentStatus.returned) && {
        label: '删除',
        look: 'danger',
        confirm: ['提示', deletion.question, { ok: '删除' }],
        run: () => removeItem(row),
        after: 'reload',
      },
      isOwnAnd(currentStatus.returned) && { label: '重新提交', look: 'minor', run: () => gotoDetail(row, modes.apply) },
      isRequisition && isOwnAnd(currentStatus.passed) && { label: '延期申请', run: () => getDelayApply(row) },
      tab === toDecideTab && { label: '去审批', look: 'main', run: () => gotoDetail(row, modes.decide) },
    ]
  }

  return listScreen<FlowRow>({
    title,
    tabs: { items: tabs, kept, counts },
    filter: search.filter,
    pages: ({ pageNo, tab, conditions }) => page(pageNo, { listType: tab, ...search.params(conditions) }),
    row: row => ({
      title: (isRequisition && row.rootName) || subjectOf(row, what),
      right: row.currentStatusStr ?? (isRequisition ? undefined : row.rootName),
      tone: tones[row.currentStatus ?? ''] ?? 'warn',
      lines: [
        [row.applicantName, row.applyUnitName, spokenTime(row.applyTime)].filter(Boolean).join(' · '),
        row.materialCode ?? row.mCode,
      ],
    }),
    open: (row, tab) => gotoDetail(row, tab === toDecideTab ? modes.decide : modes.look),
    actions,
    buttons: () => [
      context.user.roleEname === 'ckadmin' && inbound,
      { label: '新建申请', icon: 'plus', look: 'main', run: apply },
    ],
  })
}

import { reactive, ref } from 'vue'
import { context } from '@/core/context'
import { alert, confirm, loading, once } from '@/core/feedback'
import type { DictItem } from '@/core/helpers'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import type { Step } from '@/domain/approvals/flowStep'
import { settle } from '@/domain/approvals/settle'
import { listFilter } from '@/kit/filter/listFilter'
import { dictItems } from '@/kit/form/dictionaries'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { teamItems } from '@/domain/pick/staff'
import { formOf } from '../equipment/kinds'
import { applyStates, listTypes, mode, type Mode, valuesOf } from './changes'
import { type Application, ledgerChanges } from './flow'
import type { LedgerDetail } from './review'

declare module '@/core/context' {
  interface Context {
    /** Which applications the user looked at last: see `listTypes`. */
    tzListType?: string
  }
}

/** The record that a form opens on for an application: what is proposed, or what the ledger has. */
function detailOf({ operateType, applyId, hzdJson }: Application): Omit<LedgerDetail, 'show'> {
  const type = String(operateType)
  if (type !== mode.add && type !== mode.replace) return { id: applyId }
  const { id, lineId, lineName }: Partial<LedgerDetail> = valuesOf(hzdJson)
  return type === mode.add ? { id, lineId, lineName } : { id: '', lineId, lineName, beforeId: applyId }
}

/** Changes of the ledger that were applied for: the user's own, and those that wait for the user's decision. */
export function dsjTzApplyListCtrl() {
  context.tzListType ??= listTypes.own
  const tab = ref(context.tzListType)
  const filter = listFilter(
    [
      { key: 'createName', label: '申请人', encode: 'uri' },
      { key: 'deptId', label: '申请班组', offers: teamItems },
      { key: 'applyType', label: '设备类型', dict: 'SB_TYPE' },
      { key: 'applyState', label: '申请状态', dict: 'APPLY_STATE' },
      { key: 'operateType', label: '变动类型', dict: 'OPERATE_TYPE' },
      { key: 'beginCreateDate', label: '申请日期起', date: {}, sticky: true },
      { key: 'endCreateDate', label: '申请日期止', date: {}, sticky: true },
    ],
    { search: () => list.refresh() },
  )
  const list = pagedList(
    countedPages<Application>('/dsjTzApply/list', () => ({ listType: context.tzListType, ...filter.params() }), {
      refused: ({ flag }) => void alert('提示', flag ?? ''),
    }),
  )
  const mayChange = renewOnReturn(list)
  const changes = ledgerChanges()

  async function getHistoicFlowList({ id, procInsId }: Application): Promise<Step[]> {
    const what = { method: 'post', url: '/dsjTzApply/form', params: { id, procInsId }, timeout: 15000 } as const
    // the form opens with or without it
    const answer = await loading(() => http<{ histoicFlowList?: Step[] }>(what)).catch(() => {})
    if (answer && !ok(answer, '0')) void alert(answer.flag ?? '', '')
    return ok(answer, '0') ? asList(answer!.t?.histoicFlowList) : []
  }
  /** Opens an application in its form: to look at and to decide on, or, without a mode, to go on with. */
  async function gotoDetail(application: Application, show = String(application.operateType) as Mode) {
    const form = formOf(application.applyTypeName, kind => kind.applications)
    if (!form) return
    const histoicFlowList = await getHistoicFlowList(application)
    const item_detail = { ...detailOf(application), show, dsjTzApply: application, histoicFlowList }
    mayChange()
    goto(form, { item_detail, tzListType: tab.value })
  }
  const settled = (path: string, question: string, done: string) =>
    settle({ url: `/dsjTzApply/${path}`, success: '0', question, done, after: list.refresh })

  const names = reactive<Record<string, readonly DictItem[]>>({})
  for (const dict of ['APPLY_STATE', 'OPERATE_TYPE']) {
    void dictItems(dict).then(items => items && (names[dict] = items))
  }

  return {
    list,
    filter,
    tab,
    labelOf: (dict: string, value?: string) =>
      names[dict]?.find(item => String(item.value) === String(value))?.label ?? '',
    show(type: string) {
      context.tzListType = tab.value = type
      list.rows = []
      return list.refresh()
    },
    /** The user's own: one that is being decided can be withdrawn; one that came back can go on, or go. */
    mine: ({ applyState }: Application) => {
      if (tab.value !== listTypes.own) return
      if (String(applyState) === applyStates.running) return 'running'
      if (String(applyState) !== applyStates.passed) return 'returned'
    },
    open: once((application: Application) => gotoDetail(application, mode.view)),
    gotoShenqing: once(async (application: Application) => {
      if (String(application.operateType) !== mode.stop) return gotoDetail(application)
      if (!(await confirm('停运', '确定发起该停运申请吗？'))) return
      if (await changes.submit(application)) await list.refresh()
    }),
    backTask: settled('backTask', '确认撤回该台账变动申请吗？', '撤回成功'),
    deleteApply: settled('deleteApply', '确认删除该台账变动申请吗？', '删除成功！'),
  }
}

import { alert, loading } from '@/core/feedback'
import { type Answer, ok, tellRefused } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import type { Step } from '@/domain/approvals/flowStep'
import { settle } from '@/domain/approvals/settle'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { namesOf } from '@/kit/form'
import { teamItems } from '@/domain/pick/staff'
import { type Action, type Actions, listScreen, type RowLook } from '@/kit/list'
import { formOf } from '../equipment/kinds'
import { applyStates, listTypes, mode, type Mode, valuesOf } from './changes'
import { type Application, applicationsPage, ledgerChanges, nameOfRecord, passedSteps } from './flow'
import type { LedgerDetail } from './review'
import { since } from '@/kit/dates/pickDate'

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

const tones: Record<string, RowLook['tone']> = {
  [applyStates.running]: 'warn',
  [applyStates.passed]: 'good',
  [applyStates.rejected]: 'bad',
}

function settling(label: string, path: string, id: string | undefined, done: string) {
  const action = settle(label, {
    url: `/dsjTzApply/${path}`,
    params: { id },
    success: '0',
    question: `确认${label}该台账变动申请吗？`,
    done,
  })
  // also after a refusal: an approver may have been faster, and the list has to show how the application stands
  async function run() {
    await action.run()
    return true
  }
  return { ...action, run }
}

/** Changes of the ledger that were applied for: by the user, or with the user as an approver. */
export function dsjTzApplyListCtrl() {
  const filter = listFilter([
    { key: 'createName', label: '申请人', encode: 'uri' },
    { key: 'deptId', label: '申请班组', offers: teamItems },
    { key: 'applyType', label: '设备类型', dict: 'SB_TYPE' },
    { key: 'applyState', label: '申请状态', dict: 'APPLY_STATE' },
    { key: 'operateType', label: '变动类型', dict: 'OPERATE_TYPE' },
    { key: 'beginCreateDate', label: '申请日期起', date: since(2006), sticky: true },
    { key: 'endCreateDate', label: '申请日期止', date: since(2006), sticky: true },
  ])
  const changes = ledgerChanges()

  async function getHistoicFlowList(application: Application): Promise<Step[] | undefined> {
    // the form opens with or without it
    const answer = await loading(() => passedSteps(application)).catch(() => {})
    if (answer && !ok(answer, '0')) void alert(answer.flag || '未取得审批记录，请稍后重新打开', '')
    return ok(answer, '0') ? asList(answer!.t?.histoicFlowList) : undefined
  }
  /** Opens an application in the form of its record. Without `show` the applicant goes on with it there. */
  async function gotoDetail(
    application: Application,
    tzListType: string,
    show = String(application.operateType) as Mode,
  ) {
    const form = formOf(application.applyTypeName, kind => kind.applications)
    if (!form) return
    const histoicFlowList = await getHistoicFlowList(application)
    const item_detail = { ...detailOf(application), show, dsjTzApply: application, histoicFlowList }
    goto(form, { item_detail, tzListType })
  }
  /**
   * For an application that came back: opens its form, where the applicant submits it again. An application to stop a
   * record needs no form: he chooses the approvers right here.
   */
  function submission(application: Application): Action {
    const look = { label: '重新提交', look: 'minor' } as const
    if (String(application.operateType) !== mode.stop)
      return { ...look, run: () => gotoDetail(application, listTypes.own) }
    const confirm = ['停运', '确定发起该停运申请吗？'] as const
    return { ...look, confirm, run: () => changes.submit(application), after: 'reload' }
  }
  function actions(application: Application, tab: string): Actions {
    const { id } = application
    const applyState = String(application.applyState)
    if (tab === listTypes.toDecide) {
      return [{ label: '去审批', look: 'main', run: () => gotoDetail(application, tab, mode.view) }]
    }
    if (tab !== listTypes.own || applyState === applyStates.passed) return []
    // an application that is being decided can be withdrawn; one that came back can be submitted again, or deleted
    if (applyState === applyStates.running) return [{ ...settling('撤回', 'backTask', id, '撤回成功'), look: 'aside' }]
    return [submission(application), settling('删除', 'deleteApply', id, '删除成功！')]
  }

  const [stateName, operationName] = [namesOf('APPLY_STATE'), namesOf('OPERATE_TYPE')]
  return listScreen<Application>({
    title: '台账变动申请',
    tabs: {
      items: [
        { code: listTypes.own, label: '我的申请' },
        { code: listTypes.toDecide, label: '待我审批' },
        { code: listTypes.decided, label: '我已审批' },
      ],
      kept: 'tzListType',
    },
    filter,
    pages({ pageNo, tab, conditions }) {
      function refused({ flag }: Answer) {
        if (pageNo === 1 && flag) tellRefused(() => alert('提示', flag))
      }
      return applicationsPage(pageNo, { listType: tab, ...conditions }, refused)
    },
    row: row => ({
      title: `${operationName(row.operateType) ?? ''}${row.applyTypeName ?? ''}`,
      right: stateName(row.applyState),
      tone: tones[row.applyState ?? ''],
      lines: [
        [row.lineName, nameOfRecord(row)].filter(Boolean).join(' · '),
        [row.createName, spokenTime(row.createDate)].filter(Boolean).join(' · '),
      ],
    }),
    open: (application, tab) => gotoDetail(application, tab, mode.view),
    actions,
  })
}

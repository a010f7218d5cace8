import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { goHome, goto } from '@/core/screens'
import type { Actions, RowLook } from '@/kit/list/listTable'
import { isWithApplicant } from '../common/applying'
import { kindOf } from '../common/assumed'
import { byKind } from '../common/byKind'
import { kindNames, numbered } from '../common/papers'
import { act, listOf, waiting } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import { type Listed, myRequisitions, requisitionOf, stageOf, stages } from './requests'

const names = {
  device: { detail: 'applyDetail', change: 'applyAgain', remove: 'deleteApply', withdraw: 'cancleApply' },
  consumable: { detail: 'hcApplyDetail', change: 'hcApplyAgain', remove: 'deleteHcApply', withdraw: 'cancleHcApply' },
} as const

// Both return true also after a refusal: the list is then loaded again, and shows what the service has. Only a
// withdrawal has a known success code.
const remove = (row: Listed) =>
  byKind(row, kind => act(names[kind].remove, { params: { id: row.id } }).then(() => true))
/**
 * Takes a requisition back from its approver. The same request cancels one that its applicant has already, and it would be
 * gone: so it is only sent where the requisition has not come back since the list was loaded.
 */
const withdraw = (row: Listed) =>
  byKind(row, async kind => {
    const now = await waiting(() => requisitionOf(kind, row.id))
    if (now && isWithApplicant(now)) void alert('提示', '该申请已撤回或退回，可修改后重新提交。')
    else await act(names[kind].withdraw, { params: { id: row.id } }, { success: '0' })
    return true
  })

const look = (row: Listed): RowLook => ({
  title: row.reason || kindNames[kindOf(row)!] || row.applyNo,
  ...stageOf(row),
  lines: [row.reason && kindNames[kindOf(row)!], numbered(row.applyNo, row.lyDate)],
})
const open = (row: Listed) => byKind(row, kind => goto(names[kind].detail, { applyId: row.id }))
const actions = (row: Listed, question: string): Actions => {
  const mayChange = isWithApplicant(row)
  const isSubmitted = String(row.status) === '1'
  return [
    mayChange && {
      label: '删除',
      look: 'danger',
      run: () => remove(row),
      after: 'reload',
    },
    isSubmitted && {
      label: '撤回',
      confirm: ['请确认', question],
      run: () => withdraw(row),
      after: 'reload',
    },
    mayChange && {
      label: '修改提交',
      look: 'main',
      run: () => byKind(row, kind => goto(names[kind].change, { applyId: row.id })),
    },
  ]
}
/** The user's requisitions of devices and consumables. */
export const reqApplyCtrl = () =>
  statusList<Listed>({
    title: '领用申请',
    tabs: stages,
    load: myRequisitions,
    row: look,
    open,
    actions: row => actions(row, '是否确定撤回？'),
    back: goHome,
    corner: () => ({ label: '查找', run: () => goto('getNewPage') }),
    buttons: () => [
      { label: '申请耗材', icon: 'plus', run: () => goto('addHcApply') },
      { label: '申请设备', icon: 'plus', look: 'main', run: () => goto('addReqApply') },
    ],
  })

export const getNewPageCtrl = () =>
  keywordList<Listed>({
    title: '设备申请',
    find: variableName => listOf('getApplyOrderPage', { operatorId: context.user.id, variableName }),
    row: look,
    open,
    actions: row => actions(row, kindOf(row) === 'consumable' ? '是否确定消单' : '是否确定撤回？'),
  })

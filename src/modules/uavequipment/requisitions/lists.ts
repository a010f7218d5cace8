import { context } from '@/core/context'
import { goHome, goto } from '@/core/screens'
import type { Actions, RowLook } from '@/kit/list'
import { isWithApplicant } from '../common/applying'
import { kindOf } from '../common/assumed'
import { byKind } from '../common/byKind'
import { kindNames, numbered } from '../common/papers'
import { listOf } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import { cancel, type Listed, myRequisitions, remove, stageOf, stages } from './requests'

const names = {
  device: { detail: 'applyDetail', change: 'applyAgain' },
  consumable: { detail: 'hcApplyDetail', change: 'hcApplyAgain' },
} as const

const look = (row: Listed): RowLook => ({
  title: row.reason || kindNames[kindOf(row)!] || row.applyNo,
  ...stageOf(row),
  lines: [row.reason && kindNames[kindOf(row)!], numbered(row.applyNo, row.lyDate)],
})
const open = (row: Listed) => byKind(row, kind => goto(names[kind].detail, { applyId: row.id }))
// deleting and withdrawing return true also after a refusal: the list is then loaded again, and shows what the service has
const actions = (row: Listed, question: string): Actions => {
  const mayChange = isWithApplicant(row)
  const isSubmitted = String(row.status) === '1'
  return [
    mayChange && {
      label: '删除',
      look: 'danger',
      run: () => byKind(row, kind => remove(kind, row.id).then(() => true)),
      after: 'reload',
    },
    isSubmitted && {
      label: '撤回',
      confirm: ['请确认', question],
      run: () => byKind(row, kind => cancel(kind, row.id).then(() => true)),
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
